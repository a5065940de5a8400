/** Placeholders for content that is still loading. */
import type { ReactNode } from 'react';
import { Spinner } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

export const CenteredSpinner = () => (
  <div className="flex flex-1 items-center justify-center text-fg-muted">
    <Spinner />
  </div>
);

export const WaitingText = ({ className, children }: { readonly className?: string; readonly children: ReactNode }) => (
  <p role="status" className={cn('flex items-center gap-2 text-fg-muted', className)}>
    <Spinner />
    {children}
  </p>
);

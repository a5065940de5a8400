import { CircleAlert } from 'lucide-react';
import { Skeleton, Spinner } from '@/components/ui';
import { cn } from '@/lib/utils/cn';
import type { PendingIcon } from './pending-icons';

/** A placeholder for an icon that isn't ready yet. It can't be selected and isn't counted. */
export const PendingIconCell = ({ icon: { name, state, isFirst } }: { readonly icon: PendingIcon }) => (
  <div
    data-coming-icon={state}
    className={cn(
      'flex aspect-square flex-col overflow-hidden rounded-card border border-transparent bg-well text-fg-faint text-ui',
      state === 'failed' && 'border-line-strong border-dashed',
    )}
  >
    <span className="relative flex min-h-0 flex-1 items-center justify-center">
      {state === 'working' && <Skeleton className="absolute inset-0 rounded-none" />}
      {state === 'working' && isFirst && <Spinner className="relative" />}
      {state === 'failed' && isFirst && <CircleAlert aria-hidden="true" className="size-4 text-destructive" />}
    </span>
    <span className="h-7 shrink-0 truncate py-1.5 pr-2 pl-8" title={name}>
      {name}
    </span>
  </div>
);

export const PendingIconCells = ({ icons }: { readonly icons: readonly PendingIcon[] }) =>
  icons.map((icon) => <PendingIconCell key={icon.index} icon={icon} />);

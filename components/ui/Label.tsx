import { Label as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

export function Label({ className, ...props }: ComponentProps<typeof Toolkit.Root>) {
  return <Toolkit.Root className={cn('select-none text-fg-muted text-ui', className)} {...props} />;
}

import { Collapsible as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

export const Collapsible = Toolkit.Root;
export const CollapsibleTrigger = Toolkit.Trigger;

export function CollapsibleContent({ className, ...props }: ComponentProps<typeof Toolkit.Content>) {
  return (
    <Toolkit.Content
      className={cn('overflow-hidden data-[state=closed]:animate-collapse data-[state=open]:animate-expand', className)}
      {...props}
    />
  );
}

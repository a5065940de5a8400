import { Tabs as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

export const Tabs = Toolkit.Root;

export function TabsList({ className, ...props }: ComponentProps<typeof Toolkit.List>) {
  return <Toolkit.List className={cn('flex gap-1 data-[orientation=vertical]:flex-col', className)} {...props} />;
}

export function TabsTrigger({ className, ...props }: ComponentProps<typeof Toolkit.Trigger>) {
  return (
    <Toolkit.Trigger
      className={cn(
        'flex h-control min-w-0 select-none items-center gap-1.5 whitespace-nowrap rounded-control px-2.5 font-medium text-fg-muted text-ui transition-colors hover:text-fg disabled:pointer-events-none disabled:opacity-50 data-[state=active]:bg-control-hover data-[state=active]:text-fg [&_svg]:size-4 [&_svg]:shrink-0',
        className,
      )}
      {...props}
    />
  );
}

export const TabsContent = Toolkit.Content;

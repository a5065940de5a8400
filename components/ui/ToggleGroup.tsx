import { ToggleGroup as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { useArrowSelection } from './use-arrow-selection';

/** A bar of toggles with free content. For plain labels and icons use `Segments`. */
export function ToggleGroup({ className, ...props }: ComponentProps<typeof Toolkit.Root>) {
  const arrows = useArrowSelection();
  return (
    <Toolkit.Root
      {...(props.type === 'single' && arrows)}
      className={cn('flex gap-0.5 rounded-control bg-control p-0.5', className)}
      {...props}
    />
  );
}

export function ToggleGroupItem({ className, ...props }: ComponentProps<typeof Toolkit.Item>) {
  return (
    <Toolkit.Item
      className={cn(
        'flex h-6 min-w-0 items-center justify-center gap-1.5 rounded-chip px-2.5 font-medium text-fg-muted text-ui transition-colors hover:text-fg disabled:pointer-events-none disabled:opacity-50 data-[state=on]:bg-control-press data-[state=on]:text-fg [&_svg]:size-4',
        className,
      )}
      {...props}
    />
  );
}

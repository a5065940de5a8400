import { Switch as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

/** Needs a `Label` or an `aria-label`. */
export function Switch({ className, ...props }: ComponentProps<typeof Toolkit.Root>) {
  return (
    <Toolkit.Root
      className={cn(
        'group h-4 w-7 shrink-0 rounded-full bg-track p-0.5 transition-colors disabled:pointer-events-none disabled:opacity-50 data-[state=checked]:bg-primary',
        className,
      )}
      {...props}
    >
      <Toolkit.Thumb className="block size-3 rounded-full bg-knob transition-transform data-[state=checked]:translate-x-3 data-[state=checked]:bg-on-primary" />
    </Toolkit.Root>
  );
}

import { Check, Minus } from 'lucide-react';
import { Checkbox as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

/** `checked` may be "indeterminate". Needs a `Label` or an `aria-label`. */
export function Checkbox({ className, ...props }: ComponentProps<typeof Toolkit.Root>) {
  return (
    <Toolkit.Root
      className={cn(
        'group flex size-4 shrink-0 items-center justify-center rounded-chip border border-edge transition-colors hover:border-fg-muted disabled:pointer-events-none disabled:opacity-50 data-[state=checked]:border-primary data-[state=indeterminate]:border-primary data-[state=checked]:bg-primary data-[state=indeterminate]:bg-primary',
        className,
      )}
      {...props}
    >
      <Toolkit.Indicator className="text-on-primary">
        <Check className="hidden size-3 group-data-[state=checked]:block" strokeWidth={3} />
        <Minus className="hidden size-3 group-data-[state=indeterminate]:block" strokeWidth={3} />
      </Toolkit.Indicator>
    </Toolkit.Root>
  );
}

import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

export interface BadgeProps extends ComponentProps<'span'> {
  /** `chip` names a property, `count` holds a number, `accent` a number of selected items, `outline` a tag, `on-primary` a number on the main button. */
  variant?: 'chip' | 'count' | 'accent' | 'outline' | 'warning' | 'destructive' | 'success' | 'on-primary';
}

const looks = {
  chip: 'rounded-chip bg-control px-1.25 text-fg-muted',
  count: 'h-4.5 min-w-4.5 justify-center rounded-full bg-control-hover px-1.5 font-medium text-fg-muted tabular-nums',
  accent: 'h-4.5 min-w-4.5 justify-center rounded-full bg-primary-soft px-1.5 font-semibold text-primary tabular-nums',
  outline: 'rounded-chip border border-line-strong px-1.25 text-fg-muted',
  warning: 'rounded-chip bg-warning-soft px-1.25 text-warning',
  destructive: 'rounded-chip bg-destructive-soft px-1.25 text-destructive',
  success: 'rounded-chip bg-control px-1.25 text-success',
  'on-primary': 'h-5 min-w-5 justify-center rounded-full bg-on-primary px-1.5 font-semibold text-primary tabular-nums',
};

export function Badge({ variant = 'chip', className, ...props }: BadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex h-4 shrink-0 items-center gap-1 whitespace-nowrap text-meta',
        looks[variant],
        className,
      )}
      {...props}
    />
  );
}

import { Progress as Toolkit } from 'radix-ui';
import { cn } from '@/lib/utils/cn';

export interface ProgressProps {
  /** 0 to 100, or null when the duration is unknown. */
  value: number | null;
  label: string;
  /** The class that colours the bar. */
  color?: string;
  className?: string;
}

export function Progress({ value, label, color = 'bg-primary', className }: ProgressProps) {
  const shown = value === null ? null : Math.min(Math.max(value, 0), 100);
  return (
    <Toolkit.Root
      value={shown}
      aria-label={label}
      className={cn('h-1 w-full overflow-hidden rounded-full bg-track', className)}
    >
      <Toolkit.Indicator
        className={cn('h-full rounded-full transition-[width]', color, shown === null && 'w-1/3 animate-pulse')}
        style={shown === null ? undefined : { width: `${shown}%` }}
      />
    </Toolkit.Root>
  );
}

import type { ComponentProps, ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';

export interface OptionTileButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  label: string;
  icon: ReactNode;
  selected: boolean;
  /** Animates the dot when the tile becomes selected. */
  animate?: boolean;
}

/** A square toggle with an image and one line of text. */
export function OptionTileButton({
  label,
  icon,
  selected,
  animate = false,
  className,
  ...props
}: OptionTileButtonProps) {
  return (
    <button
      type="button"
      aria-pressed={selected}
      title={label}
      className={cn(
        'group relative flex aspect-square min-w-0 flex-col items-center justify-center gap-0.5 rounded-card border px-1.5 transition-all duration-(--duration-open) disabled:pointer-events-none disabled:opacity-50',
        selected
          ? 'border-primary bg-linear-135 from-primary/20 to-primary/6 text-primary shadow-tile'
          : 'border-line text-fg-muted hover:border-primary-line hover:bg-linear-135 hover:from-primary/10 hover:to-transparent hover:text-primary',
        className,
      )}
      {...props}
    >
      <span
        className={cn(
          'flex size-8 items-center justify-center transition-transform duration-(--duration-size)',
          selected && 'scale-110',
        )}
      >
        {icon}
      </span>
      <span className="w-full truncate text-center text-meta">{label}</span>
      {selected && (
        <>
          <span
            className={cn(
              'absolute top-1.25 right-1.25 size-1.5 rounded-full bg-primary shadow-[0_0_6px] shadow-primary/40',
              animate && 'animate-zoom-in',
            )}
          />
          <span className="pointer-events-none absolute inset-0 rounded-[inherit] bg-radial-[at_100%_100%] from-primary/15 to-60% to-transparent" />
        </>
      )}
    </button>
  );
}

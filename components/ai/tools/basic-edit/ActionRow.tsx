import type { ReactNode } from 'react';
import { Collapsible, CollapsibleContent, Ellipsis, useHeldFocus } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

export interface ActionRowProps {
  readonly icon: ReactNode;
  readonly label: string;
  readonly isOn?: boolean;
  /** In percent. While set, the row fills up accordingly, and can't be pressed. */
  readonly progress?: number;
  /** Omits the background. */
  readonly isPlain?: boolean;
  readonly disabled?: boolean;
  readonly onClick?: () => void;
  /** The tool's options, unfolded in the row while `isOn` is set. */
  readonly children?: ReactNode;
}

export function ActionRow({
  icon,
  label,
  isOn,
  progress,
  isPlain,
  disabled = false,
  onClick,
  children,
}: ActionRowProps) {
  const isBusy = progress !== undefined;
  const { isHeld, notePress } = useHeldFocus(disabled && !isBusy);
  return (
    <Collapsible
      open={isOn ?? false}
      className={cn(
        'relative shrink-0 overflow-hidden rounded-card border border-transparent transition-colors',
        !isPlain && 'bg-well',
        isOn && 'border-primary-line bg-primary-soft',
        disabled && 'opacity-50',
      )}
    >
      {isBusy && (
        <span
          aria-hidden="true"
          className="absolute inset-y-0 left-0 bg-primary-soft-press transition-[width]"
          style={{ width: `${progress}%` }}
        />
      )}
      <button
        type="button"
        aria-pressed={isBusy || isPlain ? undefined : (isOn ?? false)}
        aria-busy={isBusy || undefined}
        aria-disabled={isBusy || isHeld || undefined}
        disabled={disabled && !isHeld}
        onClick={(event) => {
          notePress(event);
          if (!isHeld) onClick?.();
        }}
        className={cn(
          'relative flex h-9.5 w-full items-center gap-2.5 rounded-card px-3 font-medium text-fg text-ui -outline-offset-2 transition-colors [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-fg-muted',
          isOn ? '[&_svg]:text-primary' : 'hover:bg-control-hover disabled:pointer-events-none',
          isPlain && 'text-fg-muted hover:text-fg',
        )}
      >
        {icon}
        <Ellipsis>{label}</Ellipsis>
      </button>
      {children && <CollapsibleContent>{children}</CollapsibleContent>}
    </Collapsible>
  );
}

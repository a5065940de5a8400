import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { Ellipsis, Tooltip } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

/** Why a model can't be chosen for now. */
export interface ModelObstacle {
  readonly reason: string;
  /** Shown in a tooltip. */
  readonly explanation: string;
}

export interface ModelCardProps {
  readonly name: string;
  readonly description: string;
  readonly price?: string;
  readonly isSelected: boolean;
  readonly disabled?: boolean;
  /** Replaces the description. Callers must also set `disabled`. */
  readonly obstacle?: ModelObstacle | null;
  /** A row of a price list, without the description. */
  readonly compact?: boolean;
  readonly onSelect: () => void;
  /** Variants, shown below the name. */
  readonly children?: ReactNode;
}

/** A model, or a series of models, that can be chosen. */
export function ModelCard({
  name,
  description,
  price,
  isSelected,
  disabled,
  obstacle,
  compact = false,
  onSelect,
  children,
}: ModelCardProps) {
  const faded = disabled && 'opacity-50'; // the obstacle's reason stays readable
  const card = (
    <div
      className={cn(
        '@container rounded-card border transition-colors',
        isSelected ? 'border-primary-line bg-primary-soft' : 'border-transparent',
        !isSelected && !disabled && 'hover:bg-control-hover',
        !isSelected && !compact && 'bg-well',
      )}
    >
      <button
        type="button"
        aria-pressed={isSelected}
        disabled={disabled}
        onClick={onSelect}
        className={cn(
          'flex w-full select-none items-center gap-2.5 rounded-card px-1.75 text-left text-ui',
          compact ? 'h-7.5' : 'min-h-11.5 py-1.25',
        )}
      >
        <RoundMark isOn={isSelected} className={faded} />
        <span className="min-w-0 flex-1">
          <Ellipsis className={cn('font-medium text-fg', faded)}>{name}</Ellipsis>
          {obstacle && <span className="block text-fg-muted text-meta">{obstacle.reason}</span>}
          {!compact && !obstacle && (
            <span className={cn('block text-meta', isSelected ? 'text-fg-muted' : 'text-fg-faint', faded)}>
              {description}
            </span>
          )}
        </span>
        {price && (
          <span className={cn('shrink-0 tabular-nums', isSelected ? 'text-fg' : 'text-fg-muted', faded)}>{price}</span>
        )}
      </button>
      {children}
    </div>
  );
  return obstacle ? <Tooltip content={obstacle.explanation}>{card}</Tooltip> : card;
}

function RoundMark({ isOn, className }: { readonly isOn: boolean; readonly className?: string | false }) {
  return (
    <span
      className={cn(
        'flex size-3.5 shrink-0 items-center justify-center rounded-full',
        isOn ? 'bg-primary text-on-primary' : 'border border-edge',
        className,
      )}
    >
      {isOn && <Check className="size-2.5" strokeWidth={3} />}
    </span>
  );
}

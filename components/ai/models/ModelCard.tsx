import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { Ellipsis } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

export interface ModelCardProps {
  readonly name: string;
  readonly description: string;
  readonly price?: string;
  readonly isSelected: boolean;
  readonly disabled?: boolean;
  /** A row of a price list, without the description. */
  readonly compact?: boolean;
  readonly onSelect: () => void;
  /** Below the name: variants. */
  readonly children?: ReactNode;
}

/** A model, or a series of models, that can be chosen. */
export function ModelCard({
  name,
  description,
  price,
  isSelected,
  disabled,
  compact = false,
  onSelect,
  children,
}: ModelCardProps) {
  return (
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
          'flex w-full select-none items-center gap-2.5 rounded-card px-1.75 text-left text-ui disabled:opacity-50',
          compact ? 'h-7.5' : 'min-h-11.5 py-1.25',
        )}
      >
        <RoundMark isOn={isSelected} />
        <span className="min-w-0 flex-1">
          <Ellipsis className="font-medium text-fg">{name}</Ellipsis>
          {!compact && (
            <span className={cn('block text-meta', isSelected ? 'text-fg-muted' : 'text-fg-faint')}>{description}</span>
          )}
        </span>
        {price && (
          <span className={cn('shrink-0 tabular-nums', isSelected ? 'text-fg' : 'text-fg-muted')}>{price}</span>
        )}
      </button>
      {children}
    </div>
  );
}

function RoundMark({ isOn }: { readonly isOn: boolean }) {
  return (
    <span
      className={cn(
        'flex size-3.5 shrink-0 items-center justify-center rounded-full',
        isOn ? 'bg-primary text-on-primary' : 'border border-edge',
      )}
    >
      {isOn && <Check className="size-2.5" strokeWidth={3} />}
    </span>
  );
}

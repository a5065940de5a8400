import { Check } from 'lucide-react';
import type { AgentCardOption } from '@/lib/agent/cards';
import { cn } from '@/lib/utils/cn';
import { isServiceImage, ServiceImage } from '../images/ServiceImage';
import { OptionRowText, optionRow } from './CardFrame';
import { ColorDots } from './ColorDots';
import { withColorSwatches } from './color-markers';

export interface CardOptionTileProps {
  readonly option: AgentCardOption;
  readonly onClick: () => void;
  readonly disabled: boolean;
  readonly isGrid: boolean;
  readonly isSelected: boolean;
  readonly isMultiSelect: boolean;
}

/** One option: a row in a list, a tile in a grid. */
export function CardOptionTile({ option, onClick, disabled, isGrid, isSelected, isMultiSelect }: CardOptionTileProps) {
  const { label, description, colors } = withColorSwatches(option);
  const hasPreview = isServiceImage(option.preview);
  const text = <OptionRowText label={label || option.id} description={description} />;
  const dots = (isGrid || !hasPreview) && <ColorDots colors={colors} />;
  const mark = isMultiSelect && <SelectionMark isSelected={isSelected} />;
  return (
    <button
      type="button"
      aria-pressed={isMultiSelect ? isSelected : undefined}
      disabled={disabled}
      onClick={onClick}
      className={cn(
        optionRow,
        'relative border border-transparent transition-colors hover:bg-control-hover active:bg-control-press disabled:pointer-events-none disabled:opacity-50',
        isGrid && 'h-full flex-col items-stretch gap-2 p-1.5',
        isSelected && 'border-primary-line bg-primary-soft hover:bg-primary-soft-hover',
      )}
    >
      {hasPreview && (
        <ServiceImage
          src={option.preview}
          className={isGrid ? 'aspect-square w-full rounded-chip' : 'size-10 shrink-0 rounded-chip'}
        />
      )}
      {isGrid ? (
        <span
          className={cn('flex items-center gap-2 px-1 pb-0.5', !hasPreview && 'min-h-8', mark && !hasPreview && 'pr-6')}
        >
          {text}
          {dots}
        </span>
      ) : (
        <>
          {text}
          {dots}
        </>
      )}
      {isGrid ? mark && <span className="absolute top-2.5 right-2.5">{mark}</span> : mark}
    </button>
  );
}

const SelectionMark = ({ isSelected }: { readonly isSelected: boolean }) => (
  <span
    aria-hidden="true"
    className={cn(
      'flex size-4 shrink-0 items-center justify-center rounded-full border',
      isSelected ? 'border-primary bg-primary text-on-primary' : 'border-edge bg-canvas/40',
    )}
  >
    {isSelected && <Check className="size-3" strokeWidth={3} />}
  </span>
);

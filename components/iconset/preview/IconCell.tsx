import { memo } from 'react';
import { Checkbox, Ellipsis, Spinner } from '@/components/ui';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import { cn } from '@/lib/utils/cn';
import { IconSetItemActions, type IconSetItemActionsProps } from './IconSetItemActions';
import { IconSetItemImage } from './IconSetItemImage';

export interface IconCellProps extends Pick<IconSetItemActionsProps, 'onEdit' | 'onRegenerate'> {
  readonly icon: IconSetCrop;
  readonly isSelected: boolean;
  /** Set when other icons are selected, but not this one. */
  readonly isDimmed: boolean;
  /** Set while the icon is being regenerated. The old image remains valid until then. */
  readonly isReplaced: boolean;
  readonly isNew: boolean;
  readonly vector: boolean;
  readonly isSelectionLocked: boolean;
  readonly areActionsLocked: boolean;
  readonly onToggle: (icon: IconSetCrop) => void;
}

/** One icon of a set. A click anywhere in its cell chooses it. */
export const IconCell = memo(function IconCell({ icon, isSelected, isReplaced, vector, ...cell }: IconCellProps) {
  return (
    <IconSetItemActions
      icon={icon}
      disabled={cell.areActionsLocked}
      onEdit={cell.onEdit}
      onRegenerate={isReplaced ? undefined : cell.onRegenerate}
    >
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is a button, which labels can name too */}
      <label
        data-icon-index={icon.index}
        className={cn(
          'flex size-full flex-col overflow-hidden rounded-card border bg-panel text-ui transition-colors',
          cell.isNew && 'animate-fade-in',
          isSelected ? 'border-primary-line' : 'border-transparent text-fg-muted',
        )}
      >
        <span
          className={cn(
            'checkered-paper relative flex min-h-0 flex-1 items-center justify-center',
            cell.isDimmed && 'opacity-50',
          )}
        >
          <IconSetItemImage icon={icon} vector={vector} className={cn('size-[74%]', isReplaced && 'opacity-20')} />
          {isReplaced && <Spinner className="absolute text-on-primary" />}
        </span>
        <span className="flex h-7 shrink-0 items-center gap-2 px-2">
          <Checkbox
            aria-label={icon.name}
            checked={isSelected}
            disabled={cell.isSelectionLocked}
            onCheckedChange={() => cell.onToggle(icon)}
          />
          <Ellipsis className="font-medium">{icon.name}</Ellipsis>
        </span>
      </label>
    </IconSetItemActions>
  );
});

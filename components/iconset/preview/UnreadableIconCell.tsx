import { CircleAlert, RefreshCw } from 'lucide-react';
import { Ellipsis, IconButton, Spinner } from '@/components/ui';
import type { UnreadableIcon } from '@/lib/icon-set/crops';
import { useIconSetTexts } from '../use-icon-set-texts';
import { IconSetItemActions, type IconSetItemActionsProps } from './IconSetItemActions';

export interface UnreadableIconCellProps extends Pick<IconSetItemActionsProps, 'disabled' | 'onEdit' | 'onRegenerate'> {
  readonly icon: UnreadableIcon;
  /** Set while the icon is being regenerated. */
  readonly isReplaced: boolean;
}

/** The cell of an icon whose image is unusable. It can be regenerated from here, unless it only failed to load. */
export function UnreadableIconCell({ icon, isReplaced, disabled, onEdit, onRegenerate }: UnreadableIconCellProps) {
  const t = useIconSetTexts();
  const regenerate = isReplaced || icon.canReload ? undefined : onRegenerate;
  return (
    <IconSetItemActions icon={icon} disabled={disabled} onEdit={onEdit} onRegenerate={regenerate}>
      <div
        data-unread-icon={icon.index}
        className="flex size-full flex-col overflow-hidden rounded-card border border-line-strong border-dashed bg-well text-fg-muted text-ui"
      >
        <span className="flex min-h-0 flex-1 flex-col items-center justify-center gap-1">
          {isReplaced ? <Spinner /> : <CircleAlert aria-hidden="true" className="size-4 text-destructive" />}
          {regenerate && (
            <IconButton
              size="sm"
              label={`${t.regenerate}: ${icon.name}`}
              icon={<RefreshCw />}
              disabled={disabled}
              onClick={() => regenerate(icon)}
            />
          )}
        </span>
        <Ellipsis className="h-7 shrink-0 px-2 py-1.5">{icon.name}</Ellipsis>
      </div>
    </IconSetItemActions>
  );
}

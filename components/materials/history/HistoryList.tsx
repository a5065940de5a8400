import { RotateCcw, TextCursorInput, Trash2 } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import type { HistoryListItem } from '@/client/history/history-rows';
import { mayRename, toStorageUserId } from '@/client/page-db/owner';
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  layers,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useSessionUserId } from '@/stores/session';
import { useArrowNavigation } from '../use-arrow-navigation';
import { HistoryEntryRow } from './HistoryEntryRow';

export interface HistoryListProps {
  readonly items: readonly HistoryListItem[];
  readonly restoringId: HistoryListItem['id'] | null;
  readonly onRestore: (item: HistoryListItem) => void;
  readonly onRename: (item: HistoryListItem) => void;
  readonly onDelete: (item: HistoryListItem) => void;
}

/** One page of exports, with one context menu for all of them. */
export function HistoryList({ items, restoringId, onRestore, onRename, onDelete }: HistoryListProps) {
  const { common, history, materials } = useLanguage().t;
  const { tabStop, listProps } = useArrowNavigation(items.length, ['ArrowUp', 'ArrowDown']);
  const [item, setItem] = useState<HistoryListItem | null>(null);
  const choose = (event: MouseEvent) => {
    const target =
      event.target instanceof Element && event.target.closest('li')?.querySelector<HTMLElement>('[data-index]');
    const chosen = target ? items[Number(target.dataset.index)] : undefined;
    if (chosen) setItem(chosen);
    else event.preventDefault();
  };
  const mayRestore = item?.canRestore && item.id !== restoringId;
  const owner = toStorageUserId(useSessionUserId());
  const isRenamable = item && canRename(item, owner);
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild onContextMenu={choose}>
        <ul {...listProps} className="scroll-knob h-full pt-1 pr-0 pb-2 pl-4">
          {items.map((entry, index) => (
            <HistoryEntryRow
              key={`${entry.type} ${entry.id}`}
              item={entry}
              index={index}
              isTabStop={index === tabStop}
              isRestoring={entry.id === restoringId}
              onRestore={onRestore}
              onDelete={onDelete}
            />
          ))}
        </ul>
      </ContextMenuTrigger>
      {item && (
        <ContextMenuContent zIndex={layers.menuOverDialog}>
          {mayRestore && (
            <ContextMenuItem icon={<RotateCcw />} onSelect={() => onRestore(item)}>
              {history.card.restore}
            </ContextMenuItem>
          )}
          {isRenamable && (
            <ContextMenuItem icon={<TextCursorInput />} onSelect={() => onRename(item)}>
              {materials.library.contextMenu.rename}
            </ContextMenuItem>
          )}
          {(mayRestore || isRenamable) && <ContextMenuSeparator />}
          <ContextMenuItem destructive icon={<Trash2 />} onSelect={() => onDelete(item)}>
            {common.delete}
          </ContextMenuItem>
        </ContextMenuContent>
      )}
    </ContextMenu>
  );
}

const canRename = ({ localEntry, cloudEntry }: HistoryListItem, owner: string): boolean =>
  localEntry ? mayRename(localEntry, owner) : Boolean(cloudEntry?.sourceImageId || cloudEntry?.aiGeneratedImageId);

import { FolderOpen, Pencil, RotateCcw, Trash2 } from 'lucide-react';
import type { IconSetCollection } from '@/client/iconset/sheets';
import { ContextMenuItem, ContextMenuSeparator, DropdownMenuItem, DropdownMenuSeparator } from '@/components/ui';
import { useIconSetTexts } from '../use-icon-set-texts';

export interface IconSetActions {
  readonly onSelect: (set: IconSetCollection) => void;
  readonly onReuse: (set: IconSetCollection) => void;
  readonly onRename: (set: IconSetCollection) => void;
  readonly onDelete: (set: IconSetCollection) => void;
}

export interface IconSetLibraryCardMenuProps {
  readonly set: IconSetCollection;
  readonly actions: IconSetActions;
  readonly kind: 'context' | 'dropdown';
}

export function IconSetLibraryCardMenu({ set, actions, kind }: IconSetLibraryCardMenuProps) {
  const t = useIconSetTexts();
  const Item = kind === 'context' ? ContextMenuItem : DropdownMenuItem;
  const Separator = kind === 'context' ? ContextMenuSeparator : DropdownMenuSeparator;
  return (
    <>
      <Item icon={<FolderOpen />} onSelect={() => actions.onSelect(set)}>
        {t.open}
      </Item>
      <Item icon={<RotateCcw />} onSelect={() => actions.onReuse(set)}>
        {t.reuse}
      </Item>
      <Item icon={<Pencil />} onSelect={() => actions.onRename(set)}>
        {t.rename}
      </Item>
      <Separator />
      <Item icon={<Trash2 />} destructive onSelect={() => actions.onDelete(set)}>
        {t.remove}
      </Item>
    </>
  );
}

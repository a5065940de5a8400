import { Download, Trash2 } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import { ContextMenu, ContextMenuContent, ContextMenuItem, ContextMenuTrigger } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { RecentMaterialItem } from '@/lib/materials/recent-items';
import type { ImageToolMenuItemsProps } from '../image-tool-menu';
import { useMenuItem } from '../use-menu-item';

export interface RecentMenuProps {
  readonly items: readonly RecentMaterialItem[];
  readonly ImageToolMenuItems: ComponentType<ImageToolMenuItemsProps>;
  readonly onDownload: (item: RecentMaterialItem) => void;
  readonly onDelete: (item: RecentMaterialItem) => void;
  readonly children: ReactNode;
}

/** A single context menu for all images in `children`. */
export function RecentMenu({ items, ImageToolMenuItems, onDownload, onDelete, children }: RecentMenuProps) {
  const t = useLanguage().t.materials.recent.contextMenu;
  const { item, chooseItem } = useMenuItem(items);
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild onContextMenu={chooseItem}>
        {children}
      </ContextMenuTrigger>
      {item && (
        <ContextMenuContent>
          <ImageToolMenuItems image={item} />
          <ContextMenuItem icon={<Download />} onSelect={() => onDownload(item)}>
            {t.download}
          </ContextMenuItem>
          <ContextMenuItem destructive icon={<Trash2 />} onSelect={() => onDelete(item)}>
            {t.delete}
          </ContextMenuItem>
        </ContextMenuContent>
      )}
    </ContextMenu>
  );
}

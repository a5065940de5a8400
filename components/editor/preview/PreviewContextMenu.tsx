import { WandSparkles } from 'lucide-react';
import type { ReactNode } from 'react';
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  ContextMenuTrigger,
  layers,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import { ACTION_ICONS } from './action-icons';
import type { ImageAction, ImageActions } from './use-image-actions';

interface PreviewContextMenuProps extends ImageActions {
  /** The element that is right-clicked. */
  readonly children: ReactNode;
}

export function PreviewContextMenu({ file, edit, ai, children }: PreviewContextMenuProps) {
  const { contextMenu } = useLanguage().t.aiEdit;
  const hasFileActions = file.length > 0;
  const hasEdits = edit !== null || ai.length > 0;
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild disabled={!hasFileActions && !hasEdits}>
        {children}
      </ContextMenuTrigger>
      <ContextMenuContent zIndex={layers.menuOverDialog}>
        {file.map(renderItem)}
        {hasFileActions && hasEdits && <ContextMenuSeparator />}
        {edit && renderItem(edit)}
        {ai.length > 0 && (
          <ContextMenuSub>
            <ContextMenuSubTrigger icon={<WandSparkles />}>{contextMenu.aiEditMenu}</ContextMenuSubTrigger>
            <ContextMenuSubContent zIndex={layers.menuOverDialog}>{ai.map(renderItem)}</ContextMenuSubContent>
          </ContextMenuSub>
        )}
      </ContextMenuContent>
    </ContextMenu>
  );
}

function renderItem({ id, label, run }: ImageAction) {
  return (
    <ContextMenuItem key={id} icon={ACTION_ICONS[id]} onSelect={run}>
      {label}
    </ContextMenuItem>
  );
}

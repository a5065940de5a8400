import type { ReactNode } from 'react';
import { ImageToolMenuItems } from '@/components/ai';
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  layers,
} from '@/components/ui';
import type { FileAction } from './use-file-actions';

interface PreviewContextMenuProps {
  readonly fileActions: readonly FileAction[];
  readonly isEditable: boolean;
  /** The element that is right-clicked. */
  readonly children: ReactNode;
}

export function PreviewContextMenu({ fileActions, isEditable, children }: PreviewContextMenuProps) {
  const hasFileActions = fileActions.length > 0;
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild disabled={!hasFileActions && !isEditable}>
        {children}
      </ContextMenuTrigger>
      <ContextMenuContent zIndex={layers.menuOverDialog}>
        {fileActions.map(({ id, icon, label, run }) => (
          <ContextMenuItem key={id} icon={icon} onSelect={run}>
            {label}
          </ContextMenuItem>
        ))}
        {hasFileActions && isEditable && <ContextMenuSeparator />}
        {isEditable && <ImageToolMenuItems zIndex={layers.menuOverDialog} />}
      </ContextMenuContent>
    </ContextMenu>
  );
}

import { Ellipsis as Dots, Pencil, RefreshCw, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { RenameMaterialDialog } from '@/components/materials';
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  IconButton,
} from '@/components/ui';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import type { IconSetItemEdit } from '@/lib/icon-set/icon-set-spec';
import { useIconSetTexts } from '../use-icon-set-texts';
import { DeleteIconDialog } from './DeleteIconDialog';

export interface IconSetItemActionsProps {
  readonly icon: IconSetCrop;
  readonly disabled: boolean;
  readonly onEdit?: (icon: IconSetCrop, edit: IconSetItemEdit) => Promise<void>;
  readonly onRegenerate?: (icon: IconSetCrop) => void;
  /** The cell. */
  readonly children: ReactNode;
}

/** What can be done with one icon: by a secondary click on its cell, or by the button in its corner. */
export function IconSetItemActions({ icon, disabled, onEdit, onRegenerate, children }: IconSetItemActionsProps) {
  const t = useIconSetTexts();
  const [dialog, setDialog] = useState<'rename' | 'delete' | null>(null);
  const close = (isOpen: boolean) => !isOpen && setDialog(null);
  const entries = (Item: typeof ContextMenuItem | typeof DropdownMenuItem, separator: ReactNode) => (
    <>
      <Item icon={<RefreshCw />} disabled={disabled || !onRegenerate} onSelect={() => onRegenerate?.(icon)}>
        {t.regenerate}
      </Item>
      <Item icon={<Pencil />} disabled={disabled || !onEdit} onSelect={() => setDialog('rename')}>
        {t.rename}
      </Item>
      {separator}
      <Item icon={<Trash2 />} destructive disabled={disabled || !onEdit} onSelect={() => setDialog('delete')}>
        {t.deleteIcon}
      </Item>
    </>
  );
  return (
    <>
      <ContextMenu>
        <ContextMenuTrigger asChild>
          <div className="group/cell relative min-h-0 min-w-0">
            {children}
            <DropdownMenu>
              <DropdownMenuTrigger asChild>
                <IconButton
                  size="sm"
                  label={`${t.actions}: ${icon.name}`}
                  tooltip={false}
                  icon={<Dots />}
                  className="absolute top-1.5 right-1.5 bg-float text-fg opacity-0 hover:bg-panel focus-visible:opacity-100 group-focus-within/cell:opacity-100 group-hover/cell:opacity-100 data-[state=open]:opacity-100 [@media(hover:none)]:opacity-100"
                />
              </DropdownMenuTrigger>
              <DropdownMenuContent align="start">
                {entries(DropdownMenuItem, <DropdownMenuSeparator />)}
              </DropdownMenuContent>
            </DropdownMenu>
          </div>
        </ContextMenuTrigger>
        <ContextMenuContent>{entries(ContextMenuItem, <ContextMenuSeparator />)}</ContextMenuContent>
      </ContextMenu>
      {onEdit && (
        <>
          {dialog === 'rename' && (
            <RenameMaterialDialog
              open
              onOpenChange={close}
              currentName={icon.name}
              materialId={String(icon.index)}
              materialType="ai"
              maxLength={48}
              onRename={(name) => onEdit(icon, { name })}
            />
          )}
          {dialog === 'delete' && (
            <DeleteIconDialog
              icon={icon}
              onDelete={() => onEdit(icon, { deleted: true })}
              onClose={() => setDialog(null)}
            />
          )}
        </>
      )}
    </>
  );
}

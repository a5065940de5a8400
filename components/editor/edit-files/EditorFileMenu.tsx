import { FolderOpen, ImageDown, LogOut, Menu, Save, Spline } from 'lucide-react';
import type { ReactNode } from 'react';
import {
  Announcement,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  IconButton,
  Spinner,
  Tooltip,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useFileWork } from './file-work';

export interface EditorFileMenuProps {
  /** The current image; without one there is nothing to save, export or vectorize. */
  readonly imagePreview: string | null;
  /** Entries without a callback are hidden. */
  readonly onOpenEdit?: () => void;
  readonly onSaveEdit?: () => void;
  readonly onExportPng?: () => void;
  readonly onOpenVectorize?: () => void;
  readonly onQuitGlimbra?: () => void;
  readonly buttonClassName?: string;
  readonly contentAlign?: 'start' | 'center' | 'end';
}

export function EditorFileMenu({
  imagePreview,
  onOpenEdit,
  onSaveEdit,
  onExportPng,
  onOpenVectorize,
  onQuitGlimbra,
  buttonClassName,
  contentAlign = 'start',
}: EditorFileMenuProps) {
  const { t } = useLanguage();
  const texts = t.iconGenerator.preview.fileMenu;
  const { running, message } = useFileWork();
  const isWorking = running > 0;
  const hasImage = Boolean(imagePreview);
  const canEdit = Boolean(onOpenEdit || onSaveEdit || onExportPng || onOpenVectorize);
  return (
    <DropdownMenu>
      <Announcement>{message}</Announcement>
      <DropdownMenuTrigger asChild>
        <IconButton
          label={texts.openEdit}
          aria-busy={isWorking}
          icon={isWorking ? <Spinner /> : <Menu />}
          className={buttonClassName}
        />
      </DropdownMenuTrigger>
      <DropdownMenuContent align={contentAlign} className="min-w-44">
        <Entry icon={<FolderOpen />} label={texts.openEdit} hint={texts.openEditDescription} onSelect={onOpenEdit} />
        <Entry
          icon={<Save />}
          label={texts.saveEdit}
          hint={texts.saveEditDescription}
          disabled={!hasImage}
          onSelect={onSaveEdit}
        />
        <Entry
          icon={<ImageDown />}
          label={texts.exportPng}
          hint={texts.exportPngDescription}
          disabled={!hasImage}
          onSelect={onExportPng}
        />
        <Entry
          icon={<Spline />}
          label={t.vectorize.fileMenu.title}
          hint={t.vectorize.fileMenu.description}
          disabled={!hasImage}
          onSelect={onOpenVectorize}
        />
        {canEdit && onQuitGlimbra && <DropdownMenuSeparator />}
        {onQuitGlimbra && (
          <DropdownMenuItem icon={<LogOut />} destructive onSelect={onQuitGlimbra}>
            {texts.quitGlimbra}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface EntryProps {
  readonly icon: ReactNode;
  readonly label: string;
  readonly hint: string;
  readonly disabled?: boolean;
  readonly onSelect: (() => void) | undefined;
}

function Entry({ icon, label, hint, disabled, onSelect }: EntryProps) {
  if (!onSelect) return null;
  return (
    <Tooltip content={hint} side="right" delay={300}>
      <DropdownMenuItem icon={icon} disabled={disabled} onSelect={onSelect}>
        {label}
      </DropdownMenuItem>
    </Tooltip>
  );
}

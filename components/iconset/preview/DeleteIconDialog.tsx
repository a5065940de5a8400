import { useState } from 'react';
import { ConfirmDialog } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { IconSetCell } from '@/lib/icon-set/crops';
import { useFailureText, useIconSetTexts } from '../use-icon-set-texts';

export interface DeleteIconDialogProps {
  readonly icon: IconSetCell;
  readonly onDelete: () => Promise<void>;
  readonly onClose: () => void;
}

/** Stays open until the icon has been deleted, and shows the error if that fails. */
export function DeleteIconDialog({ icon, onDelete, onClose }: DeleteIconDialogProps) {
  const t = useIconSetTexts();
  const describe = useFailureText();
  const { common } = useLanguage().t;
  const [isDeleting, setIsDeleting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const confirm = async () => {
    setIsDeleting(true);
    setError(null);
    try {
      await onDelete();
      onClose();
    } catch (failure) {
      setError(describe(failure));
    } finally {
      setIsDeleting(false);
    }
  };
  return (
    <ConfirmDialog
      open
      title={t.deleteIcon}
      description={icon.name}
      cancel={t.cancel}
      confirm={isDeleting ? t.loading : t.deleteIcon}
      isBusy={isDeleting}
      onConfirm={confirm}
      onClose={onClose}
    >
      {error && (
        <p role="alert" className="break-words text-destructive">
          {common.error}: {error}
        </p>
      )}
    </ConfirmDialog>
  );
}

import { useState } from 'react';
import type { IconSetCollection } from '@/client/iconset/sheets';
import { deleteIconSet } from '@/client/iconset/workspace/change-set';
import type { WorkspaceSession } from '@/client/iconset/workspace/session';
import { ConfirmDialog } from '@/components/ui';
import { getVersionName, useIconSetTexts } from '../use-icon-set-texts';

export interface DeleteSetDialogProps {
  readonly session: WorkspaceSession;
  readonly target: IconSetCollection;
  readonly onClose: () => void;
}

/** Stays open until the set has been deleted. If that fails, the workspace shows the error. */
export function DeleteSetDialog({ session, target, onClose }: DeleteSetDialogProps) {
  const t = useIconSetTexts();
  const [isDeleting, setIsDeleting] = useState(false);
  const confirm = async () => {
    if (isDeleting) return;
    setIsDeleting(true);
    await deleteIconSet(session, target);
    setIsDeleting(false);
    onClose();
  };
  return (
    <ConfirmDialog
      open
      title={t.remove}
      description={t.deleteConfirm}
      cancel={t.cancel}
      confirm={isDeleting ? t.loading : t.remove}
      isBusy={isDeleting}
      onConfirm={confirm}
      onClose={onClose}
    >
      <p className="truncate font-semibold">{getVersionName(target, target.sheets, t.version)}</p>
    </ConfirmDialog>
  );
}

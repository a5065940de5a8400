import { ConfirmDialog, Notice } from '@/components/ui';
import { fillPlaceholders, useLanguage } from '@/i18n';

export interface DeleteMaterialsDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** Of many, how many. */
  readonly count?: number;
  readonly isDeleting: boolean;
  readonly onConfirm: () => void;
}

/** Asks before one material or several are deleted. It lies over other dialogs. */
export function DeleteMaterialsDialog({
  open,
  onOpenChange,
  count,
  isDeleting,
  onConfirm,
}: DeleteMaterialsDialogProps) {
  const { deleteDialog, batchDeleteDialog } = useLanguage().t.materials.library;
  const t = count === undefined ? deleteDialog : batchDeleteDialog;
  const action = count === undefined ? deleteDialog.delete : batchDeleteDialog.deleteAll;
  return (
    <ConfirmDialog
      open={open}
      title={t.title}
      description={fillPlaceholders(t.description, { count })}
      cancel={t.cancel}
      confirm={isDeleting ? t.deleting : action}
      isBusy={isDeleting}
      isOverDialog
      onConfirm={onConfirm}
      onClose={() => onOpenChange(false)}
    >
      <Notice variant="warning">{t.warning}</Notice>
    </ConfirmDialog>
  );
}

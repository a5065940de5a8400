import { ConfirmDialog, Notice } from '@/components/ui';
import { fillPlaceholders, useLanguage } from '@/i18n';

export interface DeleteMaterialsDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** Of many, how many. */
  readonly count?: number;
  readonly isDeleting: boolean;
  /** How many of them are done with. */
  readonly done?: number;
  readonly onConfirm: () => void;
}

/** Asks before one material or several are deleted. It lies over other dialogs. */
export function DeleteMaterialsDialog({
  open,
  onOpenChange,
  count,
  isDeleting,
  done = 0,
  onConfirm,
}: DeleteMaterialsDialogProps) {
  const { deleteDialog, batchDeleteDialog } = useLanguage().t.materials.library;
  const t = count === undefined ? deleteDialog : batchDeleteDialog;
  const action = count === undefined ? deleteDialog.delete : batchDeleteDialog.deleteAll;
  const progress = done > 0 && count !== undefined ? ` ${toText(done)} / ${toText(count)}` : '';
  return (
    <ConfirmDialog
      open={open}
      title={t.title}
      description={fillPlaceholders(t.description, { count })}
      cancel={t.cancel}
      confirm={isDeleting ? `${t.deleting}${progress}` : action}
      isBusy={isDeleting}
      isOverDialog
      onConfirm={onConfirm}
      onClose={() => onOpenChange(false)}
    >
      <Notice variant="warning">{t.warning}</Notice>
    </ConfirmDialog>
  );
}

const toText = (count: number) => count.toLocaleString('en-US');

import { ConfirmDialog, Notice } from '@/components/ui';
import { fillPlaceholders, useLanguage } from '@/i18n';

export interface DeleteMaterialsDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** The number of materials. Undefined when a single one is deleted. */
  readonly count?: number;
  readonly isDeleting: boolean;
  /** The number of materials that have been processed. */
  readonly done?: number;
  readonly onConfirm: () => void;
}

/** Asks before one or more materials are deleted. Opens on top of other dialogs. */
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

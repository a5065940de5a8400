import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
  Notice,
} from '@/components/ui';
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
    <AlertDialog open={open} onOpenChange={(next) => !isDeleting && onOpenChange(next)}>
      <AlertDialogContent overlayClassName="z-(--z-over-dialog)" className="z-(--z-over-dialog)">
        <AlertDialogHeader>
          <AlertDialogTitle>{t.title}</AlertDialogTitle>
          <AlertDialogDescription>{fillPlaceholders(t.description, { count })}</AlertDialogDescription>
        </AlertDialogHeader>
        <Notice variant="warning">{t.warning}</Notice>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isDeleting}>{t.cancel}</AlertDialogCancel>
          <Button variant="destructive" size="lg" disabled={isDeleting} onClick={onConfirm}>
            {isDeleting ? t.deleting : action}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}

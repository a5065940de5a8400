import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Notice,
} from '@/components/ui';
import { useLanguage, useMaterialTexts } from '@/i18n';
import { useGeneratorStore } from '@/stores/generator';
import { deleteResult } from './result-actions';

export function DeleteResultDialog() {
  const { deleteDialog: t } = useLanguage().t.materials.library;
  const { deleteFailed } = useMaterialTexts();
  const { deleteDialogOpen, deleting, closeDeleteDialog } = useGeneratorStore();
  return (
    <AlertDialog open={deleteDialogOpen} onOpenChange={(open) => !open && !deleting && closeDeleteDialog()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{t.title}</AlertDialogTitle>
          <AlertDialogDescription>{t.description}</AlertDialogDescription>
        </AlertDialogHeader>
        <Notice>{t.warning}</Notice>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={deleting}>{t.cancel}</AlertDialogCancel>
          <AlertDialogAction
            variant="destructive"
            busy={deleting}
            disabled={deleting}
            onClick={(event) => {
              event.preventDefault(); // it stays until the image is gone
              deleteResult(deleteFailed);
            }}
          >
            {deleting ? t.deleting : t.delete}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}

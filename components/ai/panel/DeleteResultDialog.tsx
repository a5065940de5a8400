import { ConfirmDialog, Notice } from '@/components/ui';
import { useLanguage, useMaterialTexts } from '@/i18n';
import { useGeneratorStore } from '@/stores/generator';
import { deleteResult } from './result-actions';

export function DeleteResultDialog() {
  const { deleteDialog: t } = useLanguage().t.materials.library;
  const { deleteFailed } = useMaterialTexts();
  const { deleteDialogOpen, deleting, closeDeleteDialog } = useGeneratorStore();
  return (
    <ConfirmDialog
      open={deleteDialogOpen}
      title={t.title}
      description={t.description}
      cancel={t.cancel}
      confirm={deleting ? t.deleting : t.delete}
      isBusy={deleting}
      onConfirm={() => deleteResult(deleteFailed)}
      onClose={closeDeleteDialog}
    >
      <Notice>{t.warning}</Notice>
    </ConfirmDialog>
  );
}

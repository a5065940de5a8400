import { useState } from 'react';
import { ConfirmDialog } from '@/components/ui';
import { useLanguage, useMaterialTexts } from '@/i18n';
import { toast } from '@/stores/toast';
import type { AiEdit } from './ai-edit';
import type { AiEditIteration } from './iterations';

interface DeleteIterationDialogProps {
  /** Null while the dialog is closed. */
  readonly iteration: AiEditIteration | null;
  readonly edit: AiEdit;
  readonly onClose: () => void;
}

export function DeleteIterationDialog({ iteration, edit, onClose }: DeleteIterationDialogProps) {
  const { aiEdit, common } = useLanguage().t;
  const { deleteFailed } = useMaterialTexts();
  const [isDeleting, setIsDeleting] = useState(false);
  const confirm = async () => {
    if (!iteration) return;
    setIsDeleting(true);
    const isDeleted = await edit.deleteAiEditIteration(iteration);
    setIsDeleting(false);
    onClose();
    if (!isDeleted) toast({ variant: 'destructive', title: deleteFailed });
  };
  return (
    <ConfirmDialog
      open={iteration !== null}
      title={aiEdit.deleteDialog.title}
      description={aiEdit.deleteDialog.description}
      cancel={common.cancel}
      confirm={isDeleting ? common.loading : common.delete}
      isBusy={isDeleting}
      isOverDialog
      onConfirm={confirm}
      onClose={onClose}
    />
  );
}

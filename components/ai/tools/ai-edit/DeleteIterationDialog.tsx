import { useState } from 'react';
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AiEdit } from './ai-edit';
import type { AiEditIteration } from './iterations';

interface DeleteIterationDialogProps {
  /** Null while nothing is to be deleted. */
  readonly iteration: AiEditIteration | null;
  readonly edit: AiEdit;
  readonly onClose: () => void;
}

export function DeleteIterationDialog({ iteration, edit, onClose }: DeleteIterationDialogProps) {
  const { aiEdit, common } = useLanguage().t;
  const [isDeleting, setIsDeleting] = useState(false);
  const confirm = async () => {
    if (!iteration) return;
    setIsDeleting(true);
    await edit.deleteIteration(iteration);
    setIsDeleting(false);
    onClose();
  };
  return (
    <AlertDialog open={iteration !== null} onOpenChange={(isOpen) => !isOpen && !isDeleting && onClose()}>
      <AlertDialogContent overlayClassName="z-(--z-over-dialog)" className="z-(--z-over-dialog)">
        <AlertDialogHeader>
          <AlertDialogTitle>{aiEdit.deleteDialog.title}</AlertDialogTitle>
          <AlertDialogDescription>{aiEdit.deleteDialog.description}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isDeleting}>{common.cancel}</AlertDialogCancel>
          <Button variant="destructive" size="lg" disabled={isDeleting} onClick={confirm}>
            {isDeleting ? common.loading : common.delete}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}

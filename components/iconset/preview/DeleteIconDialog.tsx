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
import type { IconSetCrop } from '@/lib/icon-set/crops';
import { describeError } from '@/lib/utils/describe-error';
import { useIconSetTexts } from '../use-icon-set-texts';

export interface DeleteIconDialogProps {
  readonly icon: IconSetCrop;
  readonly onDelete: () => Promise<void>;
  readonly onClose: () => void;
}

/** Stays until the icon is gone, or says why it isn't. */
export function DeleteIconDialog({ icon, onDelete, onClose }: DeleteIconDialogProps) {
  const t = useIconSetTexts();
  const [isDeleting, setIsDeleting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const confirm = async () => {
    setIsDeleting(true);
    setError(null);
    try {
      await onDelete();
      onClose();
    } catch (failure) {
      setError(describeError(failure));
    } finally {
      setIsDeleting(false);
    }
  };
  return (
    <AlertDialog open onOpenChange={(isOpen) => !isOpen && !isDeleting && onClose()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{t.deleteIcon}</AlertDialogTitle>
          <AlertDialogDescription>{icon.name}</AlertDialogDescription>
          {error && (
            <p role="alert" className="mt-2 break-words text-destructive">
              Error: {error}
            </p>
          )}
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isDeleting}>{t.cancel}</AlertDialogCancel>
          <Button variant="destructive" size="lg" disabled={isDeleting} busy={isDeleting} onClick={confirm}>
            {isDeleting ? t.loading : t.deleteIcon}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}

import { useRef, useState } from 'react';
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

export interface UnsavedWorkDialogProps {
  readonly open: boolean;
  readonly onSave: () => Promise<unknown>;
  readonly onDiscard: () => void;
  readonly onCancel: () => void;
}

/** Enter saves: nobody loses work by a key that they were just about to press. */
export function UnsavedWorkDialog({ open, onSave, onDiscard, onCancel }: UnsavedWorkDialogProps) {
  const { basicEdit, common } = useLanguage().t;
  const texts = basicEdit.unsavedChanges;
  const saveButton = useRef<HTMLButtonElement>(null);
  const [isSaving, setIsSaving] = useState(false);
  const save = async () => {
    setIsSaving(true);
    await onSave();
    setIsSaving(false);
  };
  const focusSave = (event: Event) => {
    event.preventDefault();
    saveButton.current?.focus();
  };
  return (
    <AlertDialog open={open} onOpenChange={(isOpen) => !isOpen && !isSaving && onCancel()}>
      <AlertDialogContent
        overlayClassName="z-(--z-over-dialog)"
        className="z-(--z-over-dialog)"
        onOpenAutoFocus={focusSave}
      >
        <AlertDialogHeader>
          <AlertDialogTitle>{texts.title}</AlertDialogTitle>
          <AlertDialogDescription>{texts.description}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isSaving}>{common.cancel}</AlertDialogCancel>
          <Button variant="destructive" size="lg" disabled={isSaving} onClick={onDiscard}>
            {texts.discard}
          </Button>
          <Button ref={saveButton} variant="primary" size="lg" busy={isSaving} onClick={save}>
            {texts.save}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}

import { Pencil, Save } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { UnsavedWorkDialog } from '@/components/frame';
import { Button } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { FormBackup, useFormBackup } from '@/stores/form-backup';
import { useUnsavedWork } from '@/stores/unsaved-work';
import type { BasicEditDialogProps } from '../dialog-props';
import { EditFrame, EditStage, EditTools } from '../EditFrame';
import { useUndoKeys } from '../undo-keys';
import { ActionSection } from './ActionSection';
import { AdjustmentSection } from './AdjustmentSection';
import { EditedImage } from './EditedImage';
import { ImageEdit, type UnsavedEdit } from './image-edit';
import { StageFooter } from './StageFooter';

const editBackup = new FormBackup<UnsavedEdit>();

/** Edits an image on this device and saves the result as a new material. */
export function BasicEditDialog({
  open,
  onOpenChange,
  sourceImageUrl,
  canSyncToCloud = false,
  onSaveComplete,
}: BasicEditDialogProps) {
  const { basicEdit: t, errors } = useLanguage().t;
  const [edit] = useState(() => new ImageEdit(t, errors.network, editBackup.find()));
  useFormBackup(editBackup, () => edit.getUnsavedEdit());
  const [isAsking, setIsAsking] = useState(false);
  const isRemoving = useStore(edit.store, ({ removal }) => removal !== null);

  useEffect(() => (open ? edit.open(sourceImageUrl) : undefined), [edit, open, sourceImageUrl]);
  useUndoKeys(edit, open && !isAsking);

  const close = () => {
    setIsAsking(false);
    onOpenChange(false);
  };
  const requestClose = () => (edit.store.getState().hasChanges ? setIsAsking(true) : close());
  const save = async () => {
    if (edit.store.getState().removal) {
      setIsAsking(false); // back to the dialog because the image would be saved with its background
      return false;
    }
    const saved = await edit.save(canSyncToCloud);
    if (!saved) return false;
    onSaveComplete?.(saved.url, saved.id);
    close();
    return true;
  };
  const hasChanges = useStore(edit.store, (state) => state.hasChanges);
  useUnsavedWork(open && hasChanges, save);
  return (
    <>
      <EditFrame
        open={open}
        onOpenChange={(isOpen) => !isOpen && !isRemoving && requestClose()}
        onClose={requestClose}
        icon={<Pencil />}
        title={t.title}
        description={t.description}
      >
        <EditStage footer={<StageFooter edit={edit} />}>
          <EditedImage edit={edit} />
        </EditStage>
        <EditTools footer={<SaveButton edit={edit} onClick={save} />}>
          <AdjustmentSection edit={edit} />
          <ActionSection edit={edit} />
        </EditTools>
      </EditFrame>
      <UnsavedWorkDialog open={open && isAsking} onSave={save} onDiscard={close} onCancel={() => setIsAsking(false)} />
    </>
  );
}

interface SaveButtonProps {
  readonly edit: ImageEdit;
  readonly onClick: () => void;
}

function SaveButton({ edit, onClick }: SaveButtonProps) {
  const t = useLanguage().t.basicEdit;
  const canSave = useStore(
    edit.store,
    ({ isLoading, mode, hasChanges, removal }) => !isLoading && !mode && !removal && hasChanges,
  );
  const isSaving = useStore(edit.store, (state) => state.isSaving);
  return (
    <Button variant="primary" size="action" icon={<Save />} busy={isSaving} disabled={!canSave} onClick={onClick}>
      {isSaving ? t.saving : t.saveAsNew}
    </Button>
  );
}

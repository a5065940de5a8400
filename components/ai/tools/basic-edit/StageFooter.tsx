/*
 * Offers undo and redo and, while a mode is active, the buttons that end it. What is shown follows
 * the edit's store, and each click calls a method of the edit. Confirming a crop applies the box,
 * whereas confirming the eraser just leaves the mode, because its results were applied one by one.
 */
import { Redo2, Undo2 } from 'lucide-react';
import { useStore } from 'zustand';
import { Button, IconButton } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { ImageEdit } from './image-edit';

/** Undo and redo, and the buttons that end the active mode. */
export function StageFooter({ edit }: { readonly edit: ImageEdit }) {
  const { basicEdit: t, common } = useLanguage().t;
  // Index 0 is the oldest entry, so undoing needs at least 1. An empty history has -1 and allows
  // neither direction.
  const canUndo = useStore(edit.store, ({ history }) => history.index > 0);
  const canRedo = useStore(edit.store, ({ history }) => history.index < history.entries.length - 1);
  const mode = useStore(edit.store, (state) => state.mode);
  if (!canUndo && !canRedo && !mode) return null;
  return (
    <>
      <IconButton label="Undo (Ctrl+Z)" icon={<Undo2 />} disabled={!canUndo} onClick={() => edit.undo()} />
      <IconButton label="Redo (Ctrl+Shift+Z)" icon={<Redo2 />} disabled={!canRedo} onClick={() => edit.redo()} />
      {mode && (
        <div className="ml-auto flex gap-2">
          <Button size="lg" onClick={() => edit.setMode(null)}>
            {common.cancel}
          </Button>
          {mode === 'crop' ? (
            <Button variant="primary" size="lg" onClick={() => edit.applyCrop()}>
              {t.applyCrop}
            </Button>
          ) : (
            <Button variant="primary" size="lg" onClick={() => edit.setMode(null)}>
              {t.confirmMagicEraser}
            </Button>
          )}
        </div>
      )}
    </>
  );
}

/** The image and the work that the editor has open. */
import { toDataKey } from '@/lib/utils/data-key';
import { useEditorStore } from '@/stores/editor';

export type EditorState = ReturnType<typeof useEditorStore.getState>;

export function getCurrentImage({ uploadedImages, currentImageIndex }: EditorState) {
  const image = uploadedImages[currentImageIndex];
  return image?.preview ? image : null;
}

/** Marks the work as saved, unless the user has changed it since `saved`. */
export function markAsSaved(saved: EditorState): void {
  const editor = useEditorStore.getState();
  const toKey = ({ processingOptions, selectedPresets }: EditorState) =>
    toDataKey([processingOptions, selectedPresets]);
  if (toKey(editor) === toKey(saved)) editor.setHasUnsavedChanges(false);
}

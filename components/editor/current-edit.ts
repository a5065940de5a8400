/** The editor's work as the host keeps it with projects and exports. */
import { toDataKey } from '@/lib/utils/data-key';
import { useEditorStore } from '@/stores/editor';

export type EditorState = ReturnType<typeof useEditorStore.getState>;

export function getCurrentImage({ uploadedImages, currentImageIndex }: EditorState) {
  const image = uploadedImages[currentImageIndex];
  return image?.preview ? image : null;
}

/** Takes the mark of unsaved changes away, unless the user went on working since `saved`. */
export function markAsSaved(saved: EditorState): void {
  const editor = useEditorStore.getState();
  const toKey = ({ processingOptions, selectedPresets }: EditorState) =>
    toDataKey([processingOptions, selectedPresets]);
  if (toKey(editor) === toKey(saved)) editor.setHasUnsavedChanges(false);
}

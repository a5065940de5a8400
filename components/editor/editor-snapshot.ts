/** The editor's work as the host keeps it with projects and exports. */
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { toDataKey } from '@/lib/utils/data-key';
import { useEditorStore } from '@/stores/editor';
import { selectedSizesToArrays } from '@/stores/selected-sizes';

export type EditorState = ReturnType<typeof useEditorStore.getState>;

export function getCurrentImage({ uploadedImages, currentImageIndex }: EditorState) {
  const image = uploadedImages[currentImageIndex];
  return image?.preview ? image : null;
}

export function toDesktopSnapshot(editor: EditorState, currentSourceImageUrl: string | null): DesktopEditorSnapshot {
  return {
    processingOptions: editor.processingOptions,
    selectedPresets: editor.selectedPresets,
    selectedSizes: selectedSizesToArrays(editor.selectedSizes),
    customSizes: editor.customSizes,
    currentSourceImageUrl,
    currentSourceImageId: editor.currentSourceImageId,
    currentAiImageId: editor.currentAiImageId,
  };
}

/** Takes the mark of unsaved changes away, unless the user went on working since `saved`. */
export function markAsSaved(saved: EditorState): void {
  const editor = useEditorStore.getState();
  const toKey = ({ processingOptions, selectedPresets }: EditorState) =>
    toDataKey([processingOptions, selectedPresets]);
  if (toKey(editor) === toKey(saved)) editor.setHasUnsavedChanges(false);
}

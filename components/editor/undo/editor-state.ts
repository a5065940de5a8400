// Reads and writes the part of the editor's state that can be undone, which excludes platforms and sizes.
import { useEditorStore } from '@/stores/editor';
import type { EditorHistorySnapshot } from './editor-history';

export function readEditorState(editor = useEditorStore.getState()): EditorHistorySnapshot {
  return {
    processingOptions: editor.processingOptions,
    selectedBackgroundLayerId: editor.selectedBackgroundLayerId,
    uploadedImages: editor.uploadedImages,
    currentImageIndex: editor.currentImageIndex,
    currentSourceImageUrl: editor.currentSourceImageUrl,
    currentSourceImageId: editor.currentSourceImageId,
    currentAiImageId: editor.currentAiImageId,
  };
}

export function applyEditorHistorySnapshot(snapshot: EditorHistorySnapshot): void {
  const editor = useEditorStore.getState();
  const { uploadedImages, currentImageIndex } = snapshot;
  editor.setProcessingOptions(snapshot.processingOptions);
  editor.setSelectedBackgroundLayerId(snapshot.selectedBackgroundLayerId);
  editor.setUploadedImages(uploadedImages);
  editor.setCurrentImageIndex(Math.max(0, Math.min(currentImageIndex, uploadedImages.length - 1)));
  editor.setCurrentSourceImageUrl(snapshot.currentSourceImageUrl);
  editor.setCurrentSourceImageId(snapshot.currentSourceImageId);
  editor.setCurrentAiImageId(snapshot.currentAiImageId);
  editor.setHasUnsavedChanges(true);
  editor.setError(null);
}

/** Converts the state of the editor to the snapshots that the host stores and agents read, and back. */
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { desktopMaterialKind, toEditorImageIds } from '@/lib/materials/kinds';
import { isRecord } from '@/lib/utils/records';
import { type EditorImageEntry, RESTORED_IMAGE_NAME, useEditorStore } from '@/stores/editor';
import { selectedSizesToArrays } from '@/stores/selected-sizes';

export function captureEditorSnapshot(editor = useEditorStore.getState()): DesktopEditorSnapshot {
  return {
    processingOptions: editor.processingOptions,
    selectedPresets: editor.selectedPresets,
    selectedSizes: selectedSizesToArrays(editor.selectedSizes),
    customSizes: editor.customSizes,
    currentSourceImageUrl: editor.currentSourceImageUrl,
    currentSourceImageId: editor.currentSourceImageId,
    currentAiImageId: editor.currentAiImageId,
  };
}

export function applyEditorSnapshot(snapshot: DesktopEditorSnapshot): void {
  const editor = useEditorStore.getState();
  const { currentSourceImageUrl: url, currentSourceImageId: id } = snapshot;
  editor.setProcessingOptions(snapshot.processingOptions);
  editor.setSelectedPresets([...snapshot.selectedPresets]);
  if (isRecord(snapshot.selectedSizes)) editor.setSelectedSizes(readSelectedSizes(snapshot.selectedSizes));
  editor.setCustomSizes(snapshot.customSizes);
  // When only the style differs, the other open images are kept.
  if (url && (url !== editor.currentSourceImageUrl || editor.uploadedImages.length === 0)) {
    showImage({
      id: id || `history-${Date.now()}`,
      file: null,
      preview: url,
      sourceUrl: url,
      displayName: RESTORED_IMAGE_NAME,
    });
  }
  editor.setCurrentSourceImageUrl(url);
  editor.setCurrentSourceImageId(id);
  editor.setCurrentAiImageId(snapshot.currentAiImageId);
}

/** Selected sizes by preset. Entries that aren't lists are ignored. */
export function readSelectedSizes(sizes: Readonly<Record<string, unknown>>) {
  return Object.fromEntries(
    Object.entries(sizes).flatMap(([preset, names]) =>
      Array.isArray(names) ? [[preset, new Set(names.filter((name) => typeof name === 'string'))]] : [],
    ),
  );
}

function showImage(image: EditorImageEntry): void {
  const editor = useEditorStore.getState();
  editor.setUploadedImages([image]);
  editor.setCurrentImageIndex(0);
}

export function selectMaterialInEditor(material: DesktopMaterial): DesktopEditorSnapshot {
  const { id, assetUrl, displayName, originalName } = material;
  const name = displayName || originalName || 'material';
  showImage({ id, file: null, preview: assetUrl, sourceUrl: assetUrl, displayName: name });
  const editor = useEditorStore.getState();
  editor.setCurrentSourceImageUrl(assetUrl);
  const ids = toEditorImageIds(id, desktopMaterialKind(material));
  editor.setCurrentSourceImageId(ids.currentSourceImageId);
  editor.setCurrentAiImageId(ids.currentAiImageId);
  return captureEditorSnapshot();
}

import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { loadImage } from '@/client/materials/fetch-image';
import { removeExtension } from '@/lib/utils/file-name';
import { useEditorStore } from '@/stores/editor';
import { selectedSizesFromArrays } from '@/stores/selected-sizes';
import { showImages, toUrlEntry } from './current-image';

/** Restores the editor to its state at an earlier export. Changes nothing when the image can't be loaded. */
export async function restoreHistoryEntry(record: HistoryGenerationRecord): Promise<void> {
  const { imagePreview, imageName, sourceImageId, aiGeneratedImageId } = record;
  const editor = useEditorStore.getState();
  try {
    const blob = await loadImage(imagePreview);
    const file = new File([blob], imageName, { type: blob.type });
    const entry = toUrlEntry(imagePreview, removeExtension(imageName) || undefined, file);
    showImages([entry], { sourceId: sourceImageId || null, aiId: aiGeneratedImageId || null });
    editor.setSelectedPresets([...record.selectedPresets]);
    if (record.selectedSizes) editor.setSelectedSizes(selectedSizesFromArrays(record.selectedSizes));
    if (record.customSizes) editor.setCustomSizes({ ...record.customSizes });
    editor.setProcessingOptions(record.processingOptions);
  } catch (error) {
    console.error('Failed to restore history entry:', error);
    editor.setError('Failed to restore history entry');
  }
}

/** The history of exports in pages without a host. */

import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { loadImage } from '@/client/materials/fetch-image';
import { updateUploadedImageId } from '@/client/page-db/delete-image';
import { addHistoryEntry, findHistoryEntryByImageIds, updateHistoryEntryTimestamp } from '@/client/page-db/history-db';
import { hasIndexedDb, reportIfStorageFull } from '@/client/page-db/storage-errors';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { toDataKey } from '@/lib/utils/data-key';
import { readAsDataUrl } from '@/lib/utils/image/data-url';

export interface ExportRecord {
  readonly displayName: string;
  /** A data URL. */
  readonly previewImage: string | null;
  readonly snapshot: DesktopEditorSnapshot;
  /** Counts all scales and formats, including sizes that the user has deselected. */
  readonly iconCount: number;
}

type NewEntry = Omit<HistoryGenerationRecord, 'id' | 'storageUserId'>;

/** Adds an export to the history, or moves up an identical one. False when the page can't store the history. */
export async function rememberInPage(record: ExportRecord, exportId: string, userId: string | null): Promise<boolean> {
  try {
    const entry = await describeExport(record, exportId);
    const { sourceImageId, aiGeneratedImageId, timestamp, previewImage } = entry;
    const existing = await findHistoryEntryByImageIds(sourceImageId, aiGeneratedImageId, userId);
    if (existing?.id !== undefined && toSettingsKey(existing) === toSettingsKey(entry)) {
      await updateHistoryEntryTimestamp(existing.id, timestamp, exportId, previewImage);
    } else {
      await addHistoryEntry(entry, userId);
    }
    await updateUploadedImageId(sourceImageId, userId);
    return hasIndexedDb();
  } catch (error) {
    console.warn('[History] Failed to save the export in this browser:', error);
    reportIfStorageFull(error);
    return false;
  }
}

async function describeExport(
  { displayName, previewImage, snapshot, iconCount }: ExportRecord,
  exportId: string,
): Promise<NewEntry> {
  const { selectedPresets, selectedSizes, customSizes, processingOptions } = snapshot;
  return {
    exportId,
    timestamp: Date.now(),
    imageName: displayName,
    previewImage,
    imagePreview: await toPersistentUrl(snapshot.currentSourceImageUrl ?? ''),
    selectedPresets,
    selectedSizes,
    customSizes,
    processingOptions,
    generatedIconsCount: iconCount,
    sourceImageId: snapshot.currentSourceImageId,
    aiGeneratedImageId: snapshot.currentAiImageId,
  };
}

/** Blob URLs become invalid when the page is closed. */
const toPersistentUrl = async (url: string) => (url.startsWith('blob:') ? readAsDataUrl(await loadImage(url)) : url);

const toSettingsKey = ({ selectedPresets, selectedSizes, customSizes, processingOptions }: NewEntry) =>
  toDataKey([selectedPresets, selectedSizes ?? {}, customSizes ?? {}, processingOptions]);

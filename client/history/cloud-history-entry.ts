/** Exports in the cloud account's history, and their links to entries on this device. */
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopEditorSnapshot, DesktopHistoryEntry, ExportSelection } from '@/desktop/shared/editor-records';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { StorageNamespace } from '@/desktop/shared/status';
import { isRecord, nonEmptyTextOrNull } from '@/lib/utils/records';
import type { CloudImageIds } from '../materials/cloud-images';
import { uploadIfAllowed } from '../materials/upload-if-allowed';
import { OPTION_VERSIONS } from '../sync/option-versions';
import type { CloudHistoryRecord } from '../sync/read-cloud-records';

export interface CloudHistoryUpload {
  /** Sending the same id again returns the existing entry of the cloud. */
  readonly exportId: string;
  readonly displayName: string;
  /** A data URL. */
  readonly previewImage: string | null;
  readonly snapshot: Pick<DesktopEditorSnapshot, keyof ExportSelection | 'processingOptions'>;
  readonly iconCount: number;
}

/** The request body for a new entry. */
export function describeCloudHistoryEntry(
  { exportId, displayName, previewImage, snapshot, iconCount }: CloudHistoryUpload,
  { sourceImageId, aiGeneratedImageId }: CloudImageIds,
): object {
  const { selectedPresets, selectedSizes, customSizes, processingOptions } = snapshot;
  return {
    exportId,
    sourceImageId,
    aiGeneratedImageId,
    displayName,
    previewImage,
    presets: selectedPresets,
    selectedSizes,
    customSizes,
    processingOptions,
    iconCount,
    ...OPTION_VERSIONS,
  };
}

/** Uploads the entry. Resolves to its id in the cloud, or to null when it may not leave this device. */
export async function saveCloudHistoryEntry(
  upload: CloudHistoryUpload,
  imageIds: CloudImageIds,
  expectedNamespace: StorageNamespace,
): Promise<string | null> {
  const response = await uploadIfAllowed('/api/history', {
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(describeCloudHistoryEntry(upload, imageIds)),
    expectedNamespace,
  });
  if (!response) return null;
  if (!response.ok) {
    throw new Error(`Failed to save cloud history: HTTP ${response.status}`, { cause: response.status });
  }
  const body: unknown = await response.json();
  const generation = isRecord(body) && isRecord(body.generation) ? body.generation : {};
  return nonEmptyTextOrNull(generation.id);
}

/** Adds an entry of the cloud to this device's history. Its image must already be stored here. */
export function importCloudHistory(
  bridge: DesktopBridge,
  entry: CloudHistoryRecord,
  { material, isAi }: { readonly material: DesktopMaterial; readonly isAi: boolean },
  expectedNamespace: StorageNamespace,
): Promise<DesktopHistoryEntry> {
  const { processingOptions, selectedPresets, selectedSizes, customSizes } = entry;
  return bridge.sync.createRemoteHistory({
    expectedNamespace,
    preserveExportSelections: !entry.hasSizes,
    remoteId: entry.id,
    exportId: entry.exportId ?? entry.id,
    displayName: entry.displayName ?? material.displayName,
    previewImage: entry.previewImage,
    createdAt: entry.createdAt,
    snapshot: {
      processingOptions,
      selectedPresets,
      selectedSizes,
      customSizes,
      currentSourceImageUrl: material.assetUrl,
      currentSourceImageId: material.id,
      currentAiImageId: isAi ? material.id : null,
    },
  });
}

/** Stores the cloud id of an uploaded entry. A name given during the upload is kept, and sent next. */
export async function linkUploadedHistory(
  bridge: DesktopBridge,
  { id, namespace, displayName, previewImage, snapshot }: DesktopHistoryEntry,
  cloud: { readonly remoteId: string; readonly exportId: string; readonly createdAt?: number },
): Promise<void> {
  const linked = await bridge.sync.createRemoteHistory({
    ...cloud,
    expectedNamespace: namespace,
    localHistoryId: id,
    previewImage,
    snapshot,
  });
  if (!linked.displayName || linked.displayName === displayName) return;
  await bridge.sync.recordJob({
    kind: 'history-rename',
    remoteId: linked.id,
    payload: { displayName: linked.displayName },
    expectedNamespace: namespace,
  });
}

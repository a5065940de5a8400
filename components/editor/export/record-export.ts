/** Remembers an export, so that the user can come back to it: on this device, then in the cloud account. */

import { describeCloudHistoryEntry, linkUploadedHistory } from '@/client/history/cloud-history-entry';
import { canSyncToCloud } from '@/client/materials/cloud-access';
import { type CloudImageIds, resolveCloudImageIds } from '@/client/materials/cloud-images';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopEditorSnapshot, DesktopHistoryEntry } from '@/desktop/shared/editor-records';
import { createUniqueId } from '@/lib/utils/random-token';
import { isRecord } from '@/lib/utils/records';

export interface ExportRecord {
  readonly displayName: string;
  /** A data URL. */
  readonly previewImage: string | null;
  readonly snapshot: DesktopEditorSnapshot;
  /** Of all scales and formats, also those that the choice of sizes left out. */
  readonly iconCount: number;
}

/** Resolves when this device remembers it: the files are written, and whatever the cloud says, the export is done. */
export async function recordExportHistory(bridge: DesktopBridge, record: ExportRecord): Promise<void> {
  const { displayName, snapshot, previewImage } = record;
  const exportId = createUniqueId();
  const entry = await bridge.history.create(displayName, snapshot, exportId, previewImage);
  if (canSyncToCloud()) void recordInCloud(bridge, entry, exportId, record);
}

async function recordInCloud(
  bridge: DesktopBridge,
  entry: DesktopHistoryEntry,
  exportId: string,
  record: ExportRecord,
): Promise<void> {
  try {
    const imageIds = await resolveCloudImageIds(record.snapshot);
    if (!imageIds.sourceImageId && !imageIds.aiGeneratedImageId) {
      throw new Error('Desktop material was not synced to cloud');
    }
    await saveCloudHistoryEntry(bridge, entry, exportId, record, imageIds);
  } catch (error) {
    console.error('Failed to save to cloud history:', error);
  }
}

/** Sends the entry to the cloud and gives the local one its cloud id. */
async function saveCloudHistoryEntry(
  bridge: DesktopBridge,
  entry: DesktopHistoryEntry,
  exportId: string,
  record: ExportRecord,
  imageIds: CloudImageIds,
): Promise<void> {
  const response = await universalFetch('/api/history', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(describeCloudHistoryEntry({ ...record, exportId }, imageIds)),
    expectedNamespace: entry.namespace,
  });
  if (!response.ok) throw new Error(`Failed to save cloud history: HTTP ${response.status}`);
  const answer: unknown = await response.json();
  const generation = isRecord(answer) && isRecord(answer.generation) ? answer.generation : {};
  if (typeof generation.id !== 'string' || !generation.id) return;
  await linkUploadedHistory(bridge, entry, { remoteId: generation.id, exportId });
}

/** Syncs exports between this device's history and that of the cloud account. */
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { DesktopSyncProgress } from '@/desktop/shared/sync';
import { CLOUD_KINDS, readCloudKind } from '@/lib/materials/kinds';
import { isRecord, toText } from '@/lib/utils/records';
import { describeCloudHistoryEntry, importCloudHistory, linkUploadedHistory } from '../history/cloud-history-entry';
import type { CloudImageIds } from '../materials/cloud-images';
import { normalizeTimestampMs } from '../materials/cloud-records';
import { findMaterial } from '../materials/find-material';
import { syncDesktopMaterialToCloud } from '../materials/sync-material';
import { uploadIfAllowed } from '../materials/upload-if-allowed';
import { type CloudHistoryRecord, parseCloudHistoryEntry } from './read-cloud-records';
import { importCloudRecords, sendLocalItems } from './sync-passes';
import type { SyncRun } from './sync-run';

export async function syncHistory(run: SyncRun, progress: DesktopSyncProgress): Promise<DesktopSyncProgress> {
  const names = await run.bridge.sync.listHistoryNames();
  // The name is the only part of an export that can change in the cloud.
  const findKnown = async (values: readonly unknown[]) => {
    const records = values.filter(isRecord).map(({ id, displayName }) => [toText(id), toText(displayName)] as const);
    return records.flatMap(([id, name]) => (names[id] === name ? id : []));
  };
  return importCloudRecords(run, progress, 'history', findKnown, async (value) => {
    const record = parseCloudHistoryEntry(value);
    if (!record || (await isDeletedHere(run, record))) return 'skipped';
    if (!record.sourceImageId && !record.aiGeneratedImageId) return 'skipped';
    const material = await findHistoryMaterial(run, record);
    if (material) {
      const isAi = record.aiGeneratedImageId === material.remoteId;
      await importCloudHistory(run.bridge, record, { material, isAi }, run.namespace);
      return 'synced';
    }
    if (!record.hasImage || (await isImageDeletedHere(run, record))) return 'skipped';
    throw new Error('History source material has not synced yet');
  });
}

export async function syncLocalHistoryToCloud(
  run: SyncRun,
  progress: DesktopSyncProgress,
): Promise<DesktopSyncProgress> {
  const ids = await run.bridge.sync.listHistoryToUpload();
  return sendLocalItems(run, progress, 'history', ids, (id) => createCloudHistoryEntry(run, id));
}

/** If the entry was deleted before its cloud id was known, has it deleted in the cloud as well. */
async function isDeletedHere(run: SyncRun, { id, exportId }: CloudHistoryRecord): Promise<boolean> {
  const { sync } = run.bridge;
  if (await sync.isRemoteDeleted('history-delete', id)) return true;
  if (!exportId || !(await sync.isRemoteDeleted('history-delete', exportId))) return false;
  await run.recordJob({ kind: 'history-delete', remoteId: id, status: 'failed', payload: {} });
  return true;
}

/** The deletion may not have reached the cloud yet. */
async function isImageDeletedHere(
  { bridge }: SyncRun,
  { aiGeneratedImageId, sourceImageId }: CloudHistoryRecord,
): Promise<boolean> {
  const isDeleted = async (id: string | null) =>
    id !== null && (await bridge.sync.isRemoteDeleted('material-delete', id));
  return (await isDeleted(aiGeneratedImageId)) || (await isDeleted(sourceImageId));
}

async function findHistoryMaterial(
  { bridge }: SyncRun,
  { aiGeneratedImageId, sourceImageId }: CloudHistoryRecord,
): Promise<DesktopMaterial | null> {
  const find = async (id: string | null) => id && bridge.sync.getMaterialByRemoteId(id);
  return (await find(aiGeneratedImageId)) || (await find(sourceImageId)) || null;
}

/** Resolves to false when the entry was deleted, may not leave this device, or has no image in the cloud. */
async function createCloudHistoryEntry(run: SyncRun, id: string): Promise<boolean> {
  const entry = await run.bridge.history.restore(id);
  if (entry?.remoteId) return true;
  if (!entry || !(await run.isUploadAllowed())) return false;
  const imageIds = await syncSnapshotMaterialsForCloud(run, entry.snapshot);
  if (!imageIds.sourceImageId && !imageIds.aiGeneratedImageId) return false;

  const exportId = entry.exportId ?? entry.id;
  const displayName = entry.displayName ?? 'icon';
  const upload = describeCloudHistoryEntry({ ...entry, exportId, displayName, iconCount: 0 }, imageIds);
  const response = await run.abortable(
    uploadIfAllowed('/api/history', {
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(upload),
      expectedNamespace: run.namespace,
    }),
  );
  if (!response) return false;
  if (!response.ok) throw new Error(`Failed to upload history: HTTP ${response.status}`);
  const body: unknown = await response.json();
  const generation = isRecord(body) && isRecord(body.generation) ? body.generation : {};
  if (typeof generation.id !== 'string' || !generation.id) throw new Error('History response is missing its cloud ID');
  await run.assertActive();
  await linkUploadedHistory(run.bridge, entry, {
    remoteId: generation.id,
    exportId,
    createdAt: normalizeTimestampMs(generation.createdAt) ?? entry.createdAt,
  });
  return true;
}

/** Uploads images that aren't in the cloud yet, because entries there refer to images by their cloud ids. */
async function syncSnapshotMaterialsForCloud(run: SyncRun, snapshot: DesktopEditorSnapshot): Promise<CloudImageIds> {
  const source = await upload(run, snapshot.currentSourceImageId);
  const ai = await upload(run, snapshot.currentAiImageId);
  const isAi = (material: DesktopMaterial | null) => CLOUD_KINDS[readCloudKind(material?.remoteKind)].isGenerated;
  const generated = [ai, source].find(isAi);
  const uploaded = [source, ai].find((material) => material && !isAi(material));
  return { sourceImageId: uploaded?.remoteId ?? null, aiGeneratedImageId: generated?.remoteId ?? null };
}

/** Accepts local and cloud ids because snapshots contain both. */
async function upload(run: SyncRun, id: string | null): Promise<DesktopMaterial | null> {
  if (!id) return null;
  const material = (await findMaterial(id)) ?? (await run.bridge.sync.getMaterialByRemoteId(id));
  if (!material) return null;
  const synced = await run.abortable(syncDesktopMaterialToCloud(material, { scheduleRetry: false }));
  return synced.remoteId ? synced : null;
}

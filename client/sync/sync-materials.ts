/** Syncs materials between this device and the cloud account. */
import type { DesktopSyncProgress } from '@/desktop/shared/sync';
import { DEVICE_KINDS } from '@/lib/materials/kinds';
import { ImageGoneError } from '../materials/fetch-image';
import { findMaterial } from '../materials/find-material';
import { importRemoteUrlToDesktopMaterial } from '../materials/import-material';
import { triggerRecentMaterialsUpdate } from '../materials/material-events';
import { syncDesktopMaterialToCloud } from '../materials/sync-material';
import { type CloudMaterialRecord, parseCloudMaterial } from './read-cloud-records';
import { importCloudRecords, sendLocalItems } from './sync-passes';
import type { SyncRun } from './sync-run';

/** Listing a whole library at once would block the page. */
const LIST_LENGTH = 500;

export function syncMaterials(run: SyncRun, progress: DesktopSyncProgress): Promise<DesktopSyncProgress> {
  // Also applies the account's changes to them.
  const findKnown = (values: readonly unknown[]) => {
    const records = values.map(parseCloudMaterial).filter((record) => record !== null);
    return run.bridge.sync.updateRemoteMaterials(records.map((record) => describeCloudMaterial(run, record)));
  };
  return importCloudRecords(run, progress, 'materials', findKnown, async (value) => {
    const record = parseCloudMaterial(value);
    if (!record) return 'skipped';
    try {
      await importCloudMaterial(run, record);
      return 'synced';
    } catch (error) {
      if (error instanceof ImageGoneError) return 'skipped';
      throw error;
    }
  });
}

export async function syncLocalMaterialsToCloud(
  run: SyncRun,
  progress: DesktopSyncProgress,
): Promise<DesktopSyncProgress> {
  const ids = await listMaterialsToUpload(run);
  const result = await sendLocalItems(run, progress, 'materials', ids, (id) => uploadMaterial(run, id));
  if (ids.length > 0) triggerRecentMaterialsUpdate();
  return result;
}

/** Resolves to false when the image was deleted, may not leave this device, or wasn't stored by the service. */
async function uploadMaterial(run: SyncRun, id: string): Promise<boolean> {
  const material = await findMaterial(id);
  if (!material || (DEVICE_KINDS[material.kind].isPrivate && !(await run.isUploadAllowed()))) return false;
  const { remoteId } = await run.abortable(syncDesktopMaterialToCloud(material, { scheduleRetry: false }));
  return remoteId !== null;
}

/** Skips images that were deleted on this device. */
async function importCloudMaterial(run: SyncRun, record: CloudMaterialRecord): Promise<void> {
  const described = describeCloudMaterial(run, record);
  const nameWhenNew = record.generationMeta?.userDescription || record.prompt;
  const imported = run.abortable(
    importRemoteUrlToDesktopMaterial({ ...described, fileName: described.originalName, nameWhenNew }),
  );
  await imported.catch(async (error: unknown) => {
    // The host refuses deleted images, and late sheets of deleted icon sets.
    if (!(await run.bridge.sync.isRemoteDeleted('material-delete', record.id))) throw error;
  });
}

const describeCloudMaterial = ({ namespace }: SyncRun, record: CloudMaterialRecord) => ({
  ...record,
  remoteId: record.id,
  remoteKind: record.type,
  remoteUrl: record.imageUrl,
  originalName: cloudMaterialFileName(record),
  expectedNamespace: namespace,
});

function cloudMaterialFileName({ id, filename, displayName, prompt, mimeType }: CloudMaterialRecord): string {
  // "image/svg+xml" becomes ".svg".
  const extension = /\/([^+;]+)/.exec(mimeType ?? '')?.[1] ?? 'png';
  return filename ?? `${displayName ?? prompt ?? id}.${extension}`;
}

async function listMaterialsToUpload({ bridge }: SyncRun): Promise<string[]> {
  const ids: string[] = [];
  for (;;) {
    const page = await bridge.materials.list({ onlyToUpload: true, limit: LIST_LENGTH, offset: ids.length });
    ids.push(...page.map(({ id }) => id));
    if (page.length < LIST_LENGTH) return ids;
  }
}

/** Materials on their way between this device and the cloud account. */
import type { DesktopSyncProgress } from '@/desktop/shared/sync';
import { DEVICE_KINDS } from '@/lib/materials/kinds';
import { ImageGoneError } from '../materials/fetch-image';
import { findMaterial } from '../materials/find-material';
import { importRemoteUrlToDesktopMaterial } from '../materials/import-material';
import { triggerRecentMaterialsUpdate } from '../materials/material-events';
import { syncDesktopMaterialToCloud } from '../materials/sync-material';
import { type CloudMaterialRecord, parseCloudMaterial } from './read-cloud-records';
import { sendLocalItems, takeInCloudRecords } from './sync-passes';
import type { SyncRun } from './sync-run';

/** A whole library at once would hold up the page. */
const LIST_LENGTH = 500;

export function syncMaterials(run: SyncRun, progress: DesktopSyncProgress): Promise<DesktopSyncProgress> {
  return takeInCloudRecords(run, progress, 'materials', async (value) => {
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

/** False when the image may not leave this device, or is no longer there. */
async function uploadMaterial(run: SyncRun, id: string): Promise<boolean> {
  const material = await findMaterial(id);
  if (!material || (DEVICE_KINDS[material.kind].isPrivate && !(await run.askChoice()))) return false;
  const { remoteId } = await run.abandonable(syncDesktopMaterialToCloud(material, { scheduleRetry: false }));
  return remoteId !== null;
}

/** Images that were deleted here stay away. */
async function importCloudMaterial(run: SyncRun, record: CloudMaterialRecord): Promise<void> {
  const { id, type, imageUrl, generationMeta, prompt, filename: _, ...described } = record;
  const isDeleted = () => run.bridge.sync.isRemoteDeleted('material-delete', id);
  if (await isDeleted()) return;
  const imported = run.abandonable(
    importRemoteUrlToDesktopMaterial({
      ...described,
      generationMeta,
      remoteId: id,
      remoteKind: type,
      remoteUrl: imageUrl,
      fileName: cloudMaterialFileName(record),
      nameWhenNew: generationMeta?.userDescription || prompt,
      expectedNamespace: run.namespace,
    }),
  );
  await imported.catch(async (error: unknown) => {
    // The host has refused a late sheet of an icon set that is gone.
    if (!(await isDeleted())) throw error;
  });
}

function cloudMaterialFileName({ id, filename, displayName, prompt, mimeType }: CloudMaterialRecord): string {
  // "image/svg+xml" is kept as ".svg".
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

/** Does again what didn't reach the cloud or this device: deletions, renames, edits of icon sets, failed transfers. */
import type { DesktopSyncJob, DesktopSyncProgress } from '@/desktop/shared/sync';
import { isRecord } from '@/lib/utils/records';
import { findMaterial } from '../materials/find-material';
import { parseCloudHistoryEntry, parseCloudMaterial } from './read-cloud-records';
import { createCloudHistoryEntry, importCloudHistoryEntry } from './sync-history';
import { importCloudMaterial, uploadMaterial } from './sync-materials';
import { IMPORT_JOBS } from './sync-passes';
import { changeCounts, countItem, type ItemOutcome, type SyncCollection } from './sync-progress';
import type { SyncRun } from './sync-run';

interface JobEnd {
  /** A deletion stays as a mark, so that the cloud's copy never comes back. */
  readonly isKept?: boolean;
  /** For transfers, which are counted as failed until then. */
  readonly transferred?: readonly [SyncCollection, ItemOutcome];
}

type Payload = Readonly<Record<string, unknown>>;
type Replay = (run: SyncRun, id: string, payload: Payload) => Promise<JobEnd>;

const DONE: JobEnd = {};
const MOST_JOBS = 500;

const REPLAYS: Readonly<Record<string, Replay>> = {
  'material-delete': (run, id, { remoteKind }) =>
    deleteInCloud(run, remoteKind === 'ai' ? '/api/ai/generate' : '/api/upload', id),
  'history-delete': (run, id) => deleteInCloud(run, '/api/history', id),
  'material-rename': async (run, id) => {
    const material = await findMaterial(id);
    if (material?.remoteId) {
      const { remoteId: materialId, remoteKind: materialType, displayName } = material;
      await send(run, '/api/materials/rename', { materialId, materialType, displayName }, 'Rename');
    }
    return DONE;
  },
  'history-rename': async (run, id) => {
    const entry = await run.bridge.history.restore(id);
    if (entry?.remoteId) {
      const { remoteId: historyId, displayName } = entry;
      await send(run, '/api/history/rename', { historyId, displayName }, 'Rename');
    }
    return DONE;
  },
  'iconset-items': async (run, id, { edits }) => {
    const materialId = (await findMaterial(id))?.remoteId;
    if (materialId && edits) await send(run, '/api/iconset/items', { materialId, edits }, 'Iconset');
    return DONE;
  },
  [IMPORT_JOBS.materials]: replayMaterialTransfer,
  [IMPORT_JOBS.history]: replayHistoryTransfer,
};

const isTransfer = ({ kind }: DesktopSyncJob) => kind === IMPORT_JOBS.materials || kind === IMPORT_JOBS.history;

/** Those that have waited longest. With `countsTransfers`, what succeeds no longer counts as failed. */
export async function retryFailedJobs(
  run: SyncRun,
  start: DesktopSyncProgress,
  countsTransfers: boolean,
): Promise<DesktopSyncProgress> {
  let progress = start;
  for (const job of await run.bridge.sync.listJobs('failed', 100)) {
    const { transferred } = await replay(run, job);
    if (countsTransfers && transferred) {
      const [collection, outcome] = transferred;
      const failed = Math.max(0, progress[collection].failed - 1);
      progress = changeCounts(countItem(progress, collection, outcome), collection, { failed });
    }
    await run.save(progress);
    await run.pauseBetweenItems();
  }
  return progress;
}

/** What the user deleted, renamed or edited while the run was busy. Whoever asked for another run relies on it. */
export async function replayNewEdits(run: SyncRun): Promise<void> {
  const isNew = (job: DesktopSyncJob) =>
    !isTransfer(job) && job.updatedAt >= run.startedAt && run.failedJobs.get(job.id) !== job.updatedAt;
  for (;;) {
    const jobs = (await run.bridge.sync.listJobs('failed', MOST_JOBS)).filter(isNew);
    if (jobs.length === 0) return;
    for (const job of jobs) await replay(run, job);
  }
}

async function replay(run: SyncRun, job: DesktopSyncJob): Promise<JobEnd> {
  const { id, kind, remoteId, payload } = job;
  await run.assertActive();
  try {
    const end = (await REPLAYS[kind]?.(run, remoteId ?? '', isRecord(payload) ? payload : {})) ?? DONE;
    await run.assertActive();
    if (end.isKept) await run.recordJob({ kind, remoteId, status: 'completed', payload });
    // Another name or edit has replaced the payload meanwhile: the job is a new one.
    else await run.bridge.sync.deleteJob(id, { expectedNamespace: run.namespace, expectedPayload: payload });
    return end;
  } catch {
    await run.assertActive();
    // Without a payload, so that a newer one stays.
    const failed = await run.bridge.sync.markJobFailed(id);
    if (failed) run.failedJobs.set(id, failed.updatedAt);
    return DONE;
  }
}

async function deleteInCloud(run: SyncRun, path: string, id: string): Promise<JobEnd> {
  const { ok, status } = await run.fetch(`${path}?id=${encodeURIComponent(id)}`, { method: 'DELETE' });
  if (!ok && status !== 404) throw new Error(`Delete sync failed: HTTP ${status}`);
  return { isKept: true };
}

async function send(run: SyncRun, path: string, body: object, what: string): Promise<void> {
  const { ok, status } = await run.post(path, body);
  if (!ok) throw new Error(`${what} sync failed: HTTP ${status}`);
}

async function replayMaterialTransfer(run: SyncRun, _: string, payload: Payload): Promise<JobEnd> {
  if (payload.direction === 'local-upload') {
    const { materialId } = payload;
    if (typeof materialId !== 'string') throw new Error('Invalid local material sync job payload');
    // Nothing is left to upload of an image that was deleted since.
    if (!(await findMaterial(materialId))) return DONE;
    if (!(await uploadMaterial(run, materialId))) {
      if ((await findMaterial(materialId))?.syncError) return { transferred: ['materials', 'skipped'] };
      throw new Error('Local material did not receive a cloud ID');
    }
  } else {
    const record = parseCloudMaterial(payload.material);
    if (!record) throw new Error('Invalid material sync job payload');
    await importCloudMaterial(run, record);
  }
  return { transferred: ['materials', 'synced'] };
}

async function replayHistoryTransfer(run: SyncRun, _: string, payload: Payload): Promise<JobEnd> {
  if (payload.direction === 'local-upload') {
    const { historyId } = payload;
    if (typeof historyId !== 'string') throw new Error('Invalid local history sync job payload');
    if (!(await run.bridge.history.restore(historyId))) return DONE;
    const isUploaded = await createCloudHistoryEntry(run, historyId);
    return { transferred: ['history', isUploaded ? 'synced' : 'skipped'] };
  }
  const record = parseCloudHistoryEntry(payload.entry);
  if (!record) throw new Error('Invalid history sync job payload');
  const isDeleted = (kind: string, id: string | null) => id !== null && run.bridge.sync.isRemoteDeleted(kind, id);
  if (
    (await isDeleted('history-delete', record.id)) ||
    (await isDeleted('material-delete', record.sourceImageId)) ||
    (await isDeleted('material-delete', record.aiGeneratedImageId))
  ) {
    return DONE;
  }
  await importCloudHistoryEntry(run, record);
  return { transferred: ['history', 'synced'] };
}

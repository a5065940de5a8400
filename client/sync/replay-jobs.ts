/** Sends the deletions, renames and edits that the user has made on this device to the cloud. */
import type { DesktopSyncJob } from '@/desktop/shared/sync';
import { CLOUD_KINDS, readCloudKind } from '@/lib/materials/kinds';
import { isRecord } from '@/lib/utils/records';
import { findMaterial } from '../materials/find-material';
import { IMPORT_JOBS } from './sync-passes';
import type { SyncRun } from './sync-run';

type Payload = Readonly<Record<string, unknown>>;
type Replay = (run: SyncRun, id: string, payload: Payload) => Promise<void>;

const MAX_JOBS = 500;

let sentEdits = 0;
/** The number of edits that this page has sent. If it changes during a request, the response may be outdated. */
export const countSentEdits = (): number => sentEdits;

/** Failed downloads and uploads, which the passes retry by themselves. */
const TRANSFERS: ReadonlySet<string> = new Set(Object.values(IMPORT_JOBS));

/** Kept as marks after they are sent, so that the cloud's copy is never imported again. */
const DELETIONS: ReadonlySet<string> = new Set(['material-delete', 'history-delete']);

const REPLAYS: Readonly<Record<string, Replay>> = {
  'material-delete': (run, id, { remoteKind }) =>
    deleteInCloud(run, CLOUD_KINDS[readCloudKind(remoteKind)].apiPath, id),
  'history-delete': (run, id) => deleteInCloud(run, '/api/history', id),
  'material-rename': async (run, id) => {
    const material = await findMaterial(id);
    if (material?.remoteId) {
      const { remoteId: materialId, remoteKind: materialType, displayName } = material;
      await send(run, '/api/materials/rename', { materialId, materialType, displayName }, 'Rename');
    }
  },
  'history-rename': async (run, id) => {
    const entry = await run.bridge.history.restore(id);
    if (entry?.remoteId) {
      const { remoteId: historyId, displayName } = entry;
      await send(run, '/api/history/rename', { historyId, displayName }, 'Rename');
    }
  },
  'iconset-items': async (run, id, { edits }) => {
    const materialId = (await findMaterial(id))?.remoteId;
    if (materialId && edits) await send(run, '/api/iconset/items', { materialId, edits }, 'Iconset');
  },
};

/** Sends each edit once, including those recorded in the meantime, because callers of `startFullSync` rely on that. */
export async function replayEdits(run: SyncRun): Promise<void> {
  const isUntried = ({ id, kind, updatedAt }: DesktopSyncJob) =>
    !TRANSFERS.has(kind) && run.failedJobs.get(id) !== updatedAt;
  for (;;) {
    const jobs = (await run.bridge.sync.listJobs('failed', MAX_JOBS)).filter(isUntried);
    if (jobs.length === 0) return;
    for (const job of jobs) {
      await replay(run, job);
      await run.pauseBetweenItems();
    }
  }
}

async function replay(run: SyncRun, job: DesktopSyncJob): Promise<void> {
  const { id, kind, remoteId, payload } = job;
  await run.assertActive();
  try {
    await REPLAYS[kind]?.(run, remoteId ?? '', isRecord(payload) ? payload : {});
    await run.assertActive();
    sentEdits += 1; // before the host deletes the edit
    if (DELETIONS.has(kind)) await run.recordJob({ kind, remoteId, status: 'completed', payload });
    // If a newer name or edit has replaced the payload in the meantime, the job is kept.
    else await run.bridge.sync.deleteJob(id, { expectedNamespace: run.namespace, expectedPayload: payload });
  } catch {
    await run.assertActive();
    // Sends no payload, because that could replace a newer one.
    const failed = await run.bridge.sync.markJobFailed(id);
    if (failed) run.failedJobs.set(id, failed.updatedAt);
  }
}

/** Accepts a 404: an item that the cloud doesn't have needs no edit. */
async function assertSent(response: Promise<Response>, label: string): Promise<void> {
  const { ok, status } = await response;
  if (!ok && status !== 404) throw new Error(`${label} sync failed: HTTP ${status}`);
}

const deleteInCloud = (run: SyncRun, path: string, id: string) =>
  assertSent(run.fetch(`${path}?id=${encodeURIComponent(id)}`, { method: 'DELETE' }), 'Delete');

const send = (run: SyncRun, path: string, body: object, label: string) => assertSent(run.post(path, body), label);

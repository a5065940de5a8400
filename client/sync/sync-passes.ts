/** The two ways of a sync: through the cloud's lists, newest first, and through what only this device has. */

import { errorMessage, type JsonData } from '@/desktop/shared/data';
import type { DesktopSyncProgress } from '@/desktop/shared/sync';
import { isRecord } from '@/lib/utils/records';
import { changeCounts, countItem, type ItemOutcome, type SyncCollection } from './sync-progress';
import type { SyncRun } from './sync-run';

export const IMPORT_JOBS = { materials: 'material-import', history: 'history-import' } as const;

const PAGE_LENGTH = 50;

const CLOUD_LISTS = {
  materials: { path: '/api/materials/all', order: '&sortOrder=desc', records: 'materials', inJob: 'material' },
  history: { path: '/api/history', order: '', records: 'generations', inJob: 'entry' },
} as const;

/** How much the account holds, as far as the service says. */
export async function countCloudRecords(run: SyncRun, progress: DesktopSyncProgress): Promise<DesktopSyncProgress> {
  const { materials, history } = progress;
  const requests = [requestPage(run, 'materials', 1, 0), requestPage(run, 'history', 1, 0)] as const;
  // Both answers are waited for, so that none is left over when the other fails.
  await Promise.allSettled(requests);
  const materialPage = await readPage(await requests[0], 'materials', 'materials count');
  const historyPage = await readPage(await requests[1], 'history', 'history count');
  return {
    ...progress,
    materials: { ...materials, total: materialPage.total ?? materials.total },
    history: { ...history, total: historyPage.total ?? history.total },
  };
}

/** Goes on where the record's cursor stands. What fails becomes a job, so that a later run tries it again. */
export async function takeInCloudRecords(
  run: SyncRun,
  start: DesktopSyncProgress,
  collection: SyncCollection,
  takeIn: (record: unknown) => Promise<ItemOutcome>,
): Promise<DesktopSyncProgress> {
  let progress = start;
  let offset = Math.max(0, start[collection].cursor);
  let total = 0;
  do {
    const page = await readPage(await requestPage(run, collection, PAGE_LENGTH, offset), collection);
    total = page.total ?? Math.max(progress[collection].total, offset + page.records.length);
    progress = changeCounts(progress, collection, { total, cursor: offset });
    await run.save(progress);
    if (page.records.length === 0) break;

    for (const record of page.records) {
      const remoteId = isRecord(record) && typeof record.id === 'string' ? record.id : null;
      const outcome = await attempt(
        run,
        collection,
        remoteId,
        () => takeIn(record),
        () => ({
          [CLOUD_LISTS[collection].inJob]: record,
        }),
      );
      const { cursor } = progress[collection];
      progress = changeCounts(countItem(progress, collection, outcome), collection, { cursor: cursor + 1 });
      await run.save(progress);
      await run.pauseBetweenItems();
    }
    offset += page.records.length;
  } while (offset < total);
  return progress;
}

/** Sends local items one by one; the answer says whether the cloud has the item now. */
export async function sendLocalItems(
  run: SyncRun,
  start: DesktopSyncProgress,
  collection: SyncCollection,
  ids: readonly string[],
  send: (id: string) => Promise<boolean>,
): Promise<DesktopSyncProgress> {
  if (ids.length === 0) return start;
  let progress = changeCounts(start, collection, { total: start[collection].total + ids.length });
  await run.save(progress);
  for (const id of ids) {
    const outcome = await attempt(
      run,
      collection,
      id,
      async () => ((await send(id)) ? 'synced' : 'skipped'),
      (error) => describeFailedUpload(collection, id, error),
    );
    progress = countItem(progress, collection, outcome);
    await run.save(progress);
    await run.pauseBetweenItems();
  }
  return progress;
}

function describeFailedUpload(collection: SyncCollection, id: string, error: unknown): JsonData {
  return collection === 'materials'
    ? { direction: 'local-upload', materialId: id, error: errorMessage(error, 'Failed to upload local material') }
    : { direction: 'local-upload', historyId: id, error: errorMessage(error, 'Failed to upload local history') };
}

async function attempt(
  run: SyncRun,
  collection: SyncCollection,
  remoteId: string | null,
  work: () => Promise<ItemOutcome>,
  describeFailure: (error: unknown) => JsonData,
): Promise<ItemOutcome> {
  await run.assertActive();
  try {
    return await work();
  } catch (error) {
    await run.assertActive();
    await run.recordJob({
      kind: IMPORT_JOBS[collection],
      remoteId,
      status: 'failed',
      payload: describeFailure(error),
    });
    return 'failed';
  }
}

function requestPage(run: SyncRun, collection: SyncCollection, limit: number, offset: number): Promise<Response> {
  const { path, order } = CLOUD_LISTS[collection];
  return run.read(`${path}?limit=${limit}&offset=${offset}${order}`);
}

async function readPage(response: Response, collection: SyncCollection, what: string = collection) {
  if (!response.ok) throw new Error(`Failed to fetch ${what}: HTTP ${response.status}`);
  const answer: unknown = await response.json();
  const { total, [CLOUD_LISTS[collection].records]: records } = isRecord(answer) ? answer : {};
  return {
    records: Array.isArray(records) ? (records as readonly unknown[]) : [],
    total: typeof total === 'number' ? total : undefined,
  };
}

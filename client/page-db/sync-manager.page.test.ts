import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { waitForPageSettled } from '../page/settled';
import { syncCloudHistoryToLocal } from './cloud-history-copy';
import { deleteCloudImageCopy } from './delete-image';
import {
  getAIImageMetadata,
  getFailedSyncTasks,
  getLocalBlobUrl,
  getPendingSyncTasks,
  getUploadedImageCloudBlob,
  hasLocalBlob,
  updateAIImageMetadataSyncStatus,
  updateSyncTask,
} from './materials-db';
import { SyncManager, type SyncManagerEvent, syncManager } from './sync-manager';
import { clearPageDatabases } from './testing/clear-page-databases';

vi.mock('./cloud-history-copy', () => ({ syncCloudHistoryToLocal: vi.fn(async () => {}) }));

/** The ids of the requested images, in order. */
let requestedIds: string[];
let respond: (id: string, signal?: AbortSignal | null) => Promise<Response>;
let managers: SyncManager[];

beforeAll(() => waitForPageSettled());
beforeEach(async () => {
  requestedIds = [];
  respond = async (id) => new Response(id, { headers: { 'Content-Type': 'image/png' } });
  managers = [];
  vi.mocked(syncCloudHistoryToLocal).mockClear();
  const realFetch = window.fetch.bind(window);
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const id = /^\/cloud\/(.+)/.exec(String(input))?.[1];
    if (!id) return realFetch(input, options);
    requestedIds.push(id);
    return respond(id, options?.signal);
  });
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await clearPageDatabases();
});
afterEach(async () => {
  for (const manager of [syncManager, ...managers]) manager.stop();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function openTab() {
  const manager = new SyncManager();
  const events: SyncManagerEvent[] = [];
  manager.subscribe((event) => events.push(event));
  managers.push(manager);
  const isComplete = () => expect.poll(() => events.at(-1)?.type).toBe('complete');
  return { manager, events, isComplete };
}

const refs = (...ids: string[]) => ids.map((id) => ({ id, url: `/cloud/${id}`, createdAt: 1_767_225_600 }));
const hang = (_: string, signal?: AbortSignal | null) =>
  new Promise<Response>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));

test('downloads missing images, urgent ones first, and then copies the history', async () => {
  const { manager, events, isComplete } = openTab();
  respond = async (id) => {
    if (id === 'a') await manager.queueDownload('urgent', '/cloud/urgent', { prompt: 'A fox' }, true);
    return new Response(id);
  };
  await manager.syncFromCloudResults(refs('a', 'b', 'c', 'd', 'e', 'f'), 'ada');
  await isComplete();
  expect(requestedIds).toEqual(['a', 'urgent', 'b', 'c', 'd', 'e', 'f']);
  expect(events.at(-1)?.progress).toEqual({ total: 7, pending: 0, syncing: 0, synced: 7, failed: 0 });
  const url = await getLocalBlobUrl('f');
  expect(url && (await (await fetch(url)).text())).toBe('f');
  expect(await getAIImageMetadata('f')).toMatchObject({
    storageUserId: 'ada',
    localBlobId: 'f',
    createdAt: new Date(1_767_225_600_000),
  });
  expect(syncCloudHistoryToLocal).toHaveBeenCalledExactlyOnceWith('ada');

  await manager.syncFromCloudResults(refs('a'), 'ada');
  await manager.syncUploadedImagesFromCloud(refs('up'), 'ada');
  await expect.poll(() => getUploadedImageCloudBlob('up')).toBeInstanceOf(Blob);
  expect(requestedIds.slice(7)).toEqual(['up']);
  expect(syncCloudHistoryToLocal).toHaveBeenCalledTimes(1);
});

test('attempts a failing download three times, with pauses', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { manager, events, isComplete } = openTab();
  respond = async () => new Response(null, { status: 404, statusText: 'Not Found' });
  await manager.syncFromCloudResults(refs('a'), 'ada');
  for (const [attempt, delay] of [60_000, 240_000].entries()) {
    await vi.waitUntil(() => vi.getTimerCount() === 1);
    expect(events.at(-1)).toMatchObject({ type: 'error', error: 'HTTP 404: Not Found' });
    vi.advanceTimersByTime(delay - 5000);
    expect(requestedIds).toHaveLength(attempt + 1);
    vi.advanceTimersByTime(5000);
  }
  await isComplete();
  expect(requestedIds).toHaveLength(3);
  expect(await getFailedSyncTasks('ada')).toEqual([]);
});

test('stops at the sign-out, and keeps the downloads of different users apart', async () => {
  const { setSession } = useSessionStore.getState();
  setSession(sampleSession('ada'));
  respond = hang;
  await syncManager.syncFromCloudResults(refs('a', 'b'), 'ada');
  await expect.poll(() => requestedIds).toEqual(['a']);
  setSession(null);
  await syncManager.queueDownload('late', '/cloud/late');

  respond = async (id) => new Response(id);
  setSession(sampleSession('bob'));
  syncManager.startSync('bob');
  await syncManager.syncFromCloudResults(refs('c'), 'bob');
  await expect.poll(() => hasLocalBlob('c')).toBe(true);
  expect(requestedIds).toEqual(['a', 'c']);
  expect((await getPendingSyncTasks('ada')).map(({ imageId }) => imageId)).toEqual(['a', 'b']);

  setSession(sampleSession('ada'));
  syncManager.startSync('ada');
  await expect.poll(() => hasLocalBlob('b')).toBe(true);
  expect(requestedIds).toEqual(['a', 'c', 'a', 'b']);
  setSession(null);
});

test('two tabs share the queue, and resume the downloads of a closed tab', async () => {
  const closed = openTab().manager;
  respond = hang;
  await closed.syncFromCloudResults(refs('a', 'b', 'deleted'), 'ada');
  await expect.poll(() => requestedIds).toEqual(['a']);
  closed.stop();
  await expect.poll(async () => (await getPendingSyncTasks('ada')).length).toBe(3);
  const [started] = await getPendingSyncTasks('ada');
  await updateSyncTask(started?.id ?? '', { status: 'in_progress' }); // as if the page had crashed
  await updateAIImageMetadataSyncStatus('a', 'syncing');
  await deleteCloudImageCopy('deleted', 'ai');

  respond = async (id) => new Response(id);
  const tabs = [openTab(), openTab()];
  for (const { manager } of tabs) manager.startSync('ada');
  for (const { isComplete } of tabs) await isComplete();
  expect(requestedIds).toEqual(['a', 'a', 'b']);
});

test('pauses on a metered connection', async () => {
  const connection = { saveData: true };
  vi.spyOn(navigator, 'connection', 'get').mockReturnValue(connection);
  const { manager, events } = openTab();
  manager.startSync('ada');
  await manager.syncFromCloudResults(refs('a'), 'ada');
  manager.resume();
  expect(await manager.getState()).toMatchObject({ isActive: true, isPaused: true, progress: { pending: 1 } });
  expect(events[0]?.type).toBe('paused');
  connection.saveData = false;
  manager.resume();
  await expect.poll(() => hasLocalBlob('a')).toBe(true);
});

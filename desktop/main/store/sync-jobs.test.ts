import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DesktopSyncProgress } from '@/desktop/shared/sync';
import { openTestStore, removeTestStores } from '../testing/test-store';
import type { DesktopStore } from './desktop-store';

let store: DesktopStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => {
  vi.useRealTimers();
  removeTestStores();
});

const setTime = (now: number) => vi.useFakeTimers({ now, toFake: ['Date'] });
const kinds = (status?: string, limit?: number) => store.listSyncJobs(status, limit).map(({ kind }) => kind);

it('keeps one job per kind and remote id, with the newer content under the older id', () => {
  setTime(1000);
  const first = store.recordSyncJob({ kind: 'material-import', remoteId: 'r', payload: { a: 1 } });
  expect(first).toEqual({
    id: expect.stringMatching(/^sync_[\w-]{16}$/),
    namespace: 'guest',
    kind: 'material-import',
    remoteId: 'r',
    status: 'failed',
    payload: { a: 1 },
    attempts: 0,
    createdAt: 1000,
    updatedAt: 1000,
  });
  store.markSyncJobFailed(first.id);
  setTime(2000);
  const second = store.recordSyncJob({ kind: 'material-import', remoteId: 'r', status: 'completed', payload: null });
  expect(second).toEqual({ ...first, status: 'completed', payload: null, attempts: 1, updatedAt: 2000 });
  expect(store.listSyncJobs('')).toEqual([second]);
});

it('keeps jobs without a remote id apart', () => {
  for (let count = 0; count < 2; count++) store.recordSyncJob({ kind: 'other', payload: {} });
  expect(kinds()).toEqual(['other', 'other']);
});

it('counts failures, and keeps the payload unless there is a new one', () => {
  const { id } = store.recordSyncJob({ kind: 'other', status: 'completed', payload: { a: 1 } });
  expect(store.markSyncJobFailed(id)).toMatchObject({ status: 'failed', attempts: 1, payload: { a: 1 } });
  expect(store.markSyncJobFailed(id, { b: 2 })).toMatchObject({ attempts: 2, payload: { b: 2 } });
  expect(store.markSyncJobFailed('sync_none')).toBeNull();
});

it('lists jobs by status, the least recently updated first; an empty status lists all', () => {
  for (const [time, kind, status] of [
    [3000, 'c', 'failed'],
    [1000, 'a', 'failed'],
    [2000, 'b', 'completed'],
  ] as const) {
    setTime(time);
    store.recordSyncJob({ kind, status, payload: {} });
  }
  expect(kinds()).toEqual(['a', 'c']);
  expect(kinds('completed')).toEqual(['b']);
  expect(kinds('')).toEqual(['a', 'b', 'c']);
  expect(kinds('', -1)).toEqual(['a']);
});

it('deletes a job only if it still has the expected payload', () => {
  const { id } = store.recordSyncJob({ kind: 'iconset-items', remoteId: 'mat', payload: { a: 1, b: 2 } });
  expect(store.deleteSyncJob(id, undefined, { b: 2, a: 1 })).toBe(false);
  expect(store.deleteSyncJob(id, 'user:a')).toBe(false);
  expect(store.deleteSyncJob(id, undefined, { a: 1, b: 2 })).toBe(true);
  expect(store.deleteSyncJob(id)).toBe(false);
});

it('never forgets a deletion', () => {
  store.recordSyncJob({ kind: 'material-delete', remoteId: 'r', payload: {} });
  store.recordSyncJob({ kind: 'material-delete', remoteId: 'r', status: 'completed', payload: {} });
  for (const kind of ['material-import', 'history-import', 'history-rename'])
    store.recordSyncJob({ kind, payload: {} });
  store.clearSyncJobs();
  expect(kinds('')).toEqual(['material-delete', 'history-rename']);
  expect(store.isRemoteDeleted('material-delete', 'r')).toBe(true);
  expect(store.isRemoteDeleted('history-delete', 'r')).toBe(false);
});

it('keeps jobs, deletions and progress of two owners apart', () => {
  const progress: DesktopSyncProgress = {
    phase: 'idle',
    reason: null,
    startedAt: null,
    updatedAt: 1,
    completedAt: null,
    materials: { total: 0, synced: 0, failed: 0, skipped: 0, cursor: 0 },
    history: { total: 0, synced: 0, failed: 0, skipped: 0, cursor: 0 },
    expectedNamespace: 'guest',
  };
  const { id } = store.recordSyncJob({ kind: 'material-delete', remoteId: 'r', payload: {} });
  expect(store.setSyncState(progress)).toBe(progress);
  store.setSignedInUser({ id: 'a', email: null, name: null });
  expect([kinds(''), store.isRemoteDeleted('material-delete', 'r'), store.getSyncState()]).toEqual([[], false, null]);
  expect([store.markSyncJobFailed(id), store.deleteSyncJob(id)]).toEqual([null, false]);
  expect(() => store.setSyncState(progress)).toThrow('Desktop account changed during sync');
  const request = { kind: 'x', payload: {}, expectedNamespace: 'guest' };
  expect(() => store.recordSyncJob(request)).toThrow('Desktop account changed during sync');
  expect(store.recordSyncJob({ ...request, expectedNamespace: '' }).namespace).toBe('user:a');
  store.continueAsGuest();
  expect(store.getSyncState()).toEqual(progress);
  store.resetSyncState();
  expect(store.getSyncState()).toBeNull();
});

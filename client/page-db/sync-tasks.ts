/** The queue of pending and failed downloads. */
import { updateRecord } from './indexed-db-store';
import type { SyncTaskRecord } from './material-records';
import { materialsStore } from './materials-store';
import { toStorageUserId } from './owner';

type UserId = string | null;

const STORE = 'syncTasks';

export async function addSyncTask(task: SyncTaskRecord): Promise<void> {
  await materialsStore.put(STORE, task);
}

/** Sorted by priority. */
export const getPendingSyncTasks = (userId?: UserId): Promise<readonly SyncTaskRecord[]> => getTasks('pending', userId);

/** The failed tasks that may be retried. */
export async function getFailedSyncTasks(userId?: UserId): Promise<readonly SyncTaskRecord[]> {
  return (await getTasks('failed', userId)).filter(({ attempts, maxAttempts }) => attempts < maxAttempts);
}

export async function updateSyncTask(id: string, changes: Partial<Omit<SyncTaskRecord, 'id'>>): Promise<void> {
  await updateRecord(materialsStore, STORE, id, (task) => ({ ...task, ...changes, lastAttempt: new Date() }));
}

export const deleteSyncTask = (id: string): Promise<void> => materialsStore.delete(STORE, id);

export async function clearCompletedSyncTasks(userId?: UserId): Promise<void> {
  const owner = toStorageUserId(userId);
  await materialsStore.transaction(STORE, 'readwrite', async (tx) => {
    const tasks = tx.objectStore(STORE);
    const completed = await tasks.index('status').getAll('completed');
    const own = completed.filter(({ storageUserId }) => storageUserId === owner);
    await Promise.all(own.map(({ id }) => tasks.delete(id)));
  });
}

async function getTasks(status: SyncTaskRecord['status'], userId?: UserId): Promise<readonly SyncTaskRecord[]> {
  const owner = toStorageUserId(userId);
  const tasks = await materialsStore.getAllFromIndex(STORE, 'status', status);
  return tasks.filter(({ storageUserId }) => storageUserId === owner).sort((a, b) => a.priority - b.priority);
}

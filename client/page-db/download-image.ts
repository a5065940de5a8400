import { errorMessage } from '@/desktop/shared/data';
import { toUserNamespace } from '@/desktop/shared/status';
import { lowPriorityFetch } from '../page/low-priority-fetch';
import { getImageStorage } from './cloud-images';
import type { SyncTaskRecord } from './material-records';
import { deleteSyncTask, updateSyncTask } from './materials-db';
import { materialsStore } from './materials-store';
import { isStorageFull } from './storage-errors';

export type ReportDownload = (type: 'progress' | 'error', error?: string) => Promise<void>;

/** Runs `work` once no other tab downloads for this owner, or not at all if the signal is aborted before. */
export async function withDownloadLock(owner: string, signal: AbortSignal, work: () => Promise<void>): Promise<void> {
  try {
    await navigator.locks.request(`glimbra-downloads:${owner}`, { signal }, work);
  } catch (error) {
    if (!signal.aborted) throw error;
  }
}

/** Requeues downloads that were interrupted when their page closed. Call this while no tab downloads. */
export async function requeueInterruptedDownloads(owner: string): Promise<void> {
  const running = await materialsStore.getAllFromIndex('syncTasks', 'status', 'in_progress');
  for (const task of running) {
    if (task.storageUserId === owner) await requeueTask(task);
  }
}

/** Downloads an image of the queue. A failure is stored in the task, and only rejects when the storage is full. */
export async function downloadImage(task: SyncTaskRecord, signal: AbortSignal, report: ReportDownload): Promise<void> {
  const { id, imageId, url, storageUserId, attempts, type = 'ai' } = task;
  const storage = getImageStorage(task);
  if (!(await storage.getMetadata(imageId))) {
    await deleteSyncTask(id); // the user has deleted the image in the meantime
    return;
  }
  console.log(`[SyncManager] Downloading ${type} image:`, imageId);
  await updateSyncTask(id, { status: 'in_progress', attempts: attempts + 1 });
  await storage.setStatus(imageId, 'syncing');
  await report('progress');
  try {
    // An image may be in the queue twice.
    if (!(await storage.hasBlob(imageId))) {
      const blob = await fetchBlob(url, storageUserId, signal);
      await storage.saveBlob(imageId, blob, storageUserId);
    }
    await storage.markSynced(imageId, imageId);
    await deleteSyncTask(id);
    console.log(`[SyncManager] Download complete (${type}):`, imageId);
    await report('progress');
  } catch (error) {
    if (signal.aborted) {
      console.log('[SyncManager] Download aborted:', imageId);
      await requeueTask(task);
      return;
    }
    const message = errorMessage(error, 'Unknown error');
    console.error(`[SyncManager] Download failed (${type}):`, imageId, message);
    await updateSyncTask(id, { status: 'failed', error: message });
    await storage.setStatus(imageId, 'failed', message);
    await report('error', message);
    if (isStorageFull(error)) throw error; // other downloads would fail as well
  }
}

export async function requeueTask(task: SyncTaskRecord): Promise<void> {
  await updateSyncTask(task.id, { status: 'pending' });
  await getImageStorage(task).setStatus(task.imageId, 'pending');
}

async function fetchBlob(url: string, owner: string, signal: AbortSignal): Promise<Blob> {
  const response = await lowPriorityFetch(url, { signal, expectedNamespace: toUserNamespace(owner) });
  if (!response.ok) throw new Error(`HTTP ${response.status}: ${response.statusText}`);
  const blob = await response.blob();
  signal.throwIfAborted(); // another user may have signed in
  return blob;
}

/**
 * Downloads the account's images into the page's own database, for pages without a host, in idle moments. The queue is
 * stored in the database: it outlives the page, and all tabs share it.
 */
import { errorMessage } from '@/desktop/shared/data';
import { createUniqueId } from '@/lib/utils/random-token';
import { onSessionUserLeave, toStorageUserId } from '@/stores/session';
import { scheduleAfterPageSettled } from '../page/settled';
import {
  AI_IMAGES,
  type CloudAiImageRef,
  type CloudImageKind,
  type CloudImageRef,
  type CloudUploadedImageRef,
  type NewDownloadState,
  UPLOADED_IMAGES,
} from './cloud-images';
import { downloadImage, requeueInterruptedDownloads, requeueTask, withDownloadLock } from './download-image';
import {
  addSyncTask,
  clearCompletedSyncTasks,
  getFailedSyncTasks,
  getPendingSyncTasks,
  getSyncProgress,
  type SyncProgressCounts,
  updateSyncTask,
} from './materials-db';
import { isMeteredConnection } from './metered-connection';

/** The pauses after the first failed attempt, the second, and so on. */
export const DOWNLOAD_RETRY_DELAYS_MS = [60_000, 240_000, 960_000] as const;
const MAX_ATTEMPTS = 3;
const BATCH_LENGTH = 5;
const BATCH_PAUSE_MS = 300;
const IDLE_TIMEOUT_MS = 5000;

export interface SyncManagerEvent {
  readonly type: 'paused' | 'resumed' | 'progress' | 'complete' | 'error';
  /** Counts AI images only. */
  readonly progress: SyncProgressCounts;
  readonly error?: string;
}

export interface SyncManagerState {
  readonly isActive: boolean;
  readonly isPaused: boolean;
  readonly progress: SyncProgressCounts;
}

type Listener = (event: SyncManagerEvent) => void;

const NOTHING: SyncProgressCounts = { total: 0, pending: 0, syncing: 0, synced: 0, failed: 0 };

export class SyncManager {
  /** Set while there is work, even if it is paused or a failed download is due for a retry. */
  #isActive = false;
  #isPaused = false;
  #currentUserId: string | null = null;
  readonly #listeners = new Set<Listener>();
  /** Stops work on the queue, including the download in flight. */
  #downloadAbortController: AbortController | null = null;
  #retryTimeoutId: number | undefined;
  #batchDownloadCount = 0;
  #materialsCompleteTriggered = false;
  /** The owner whose interrupted downloads were put back into the queue. */
  #requeuedFor: string | null = null;
  #isWorking = false;
  /** Set when another pass over the queue has been requested. */
  #isPassRequested = false;

  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  async getState(): Promise<SyncManagerState> {
    return { isActive: this.#isActive, isPaused: this.#isPaused, progress: await this.#getProgress() };
  }

  startSync(userId: string): void {
    const owner = this.#changeOwner(userId);
    this.#isActive = true;
    this.#isPaused = false;
    this.#materialsCompleteTriggered = false;
    this.#requeuedFor = null;
    console.log('[SyncManager] Starting sync for user:', owner);
    if (isMeteredConnection()) {
      console.log('[SyncManager] Metered connection detected, pausing sync');
      this.#isPaused = true;
      this.#emit('paused');
      return;
    }
    this.#processDownloadQueue();
  }

  /** Pending downloads stay in the database. */
  stop(): void {
    this.#end();
    console.log('[SyncManager] Sync stopped');
  }

  pause(): void {
    if (!this.#isActive) return;
    this.#isPaused = true;
    this.#downloadAbortController?.abort();
    console.log('[SyncManager] Sync paused');
    this.#emit('paused');
  }

  resume(): void {
    if (!this.#isActive || !this.#isPaused) return;
    if (isMeteredConnection()) {
      console.log('[SyncManager] Still on metered connection, cannot resume');
      return;
    }
    this.#isPaused = false;
    console.log('[SyncManager] Sync resumed');
    this.#emit('resumed');
    this.#processDownloadQueue();
  }

  async queueDownload(
    id: string,
    url: string,
    metadata: Omit<CloudAiImageRef, 'id' | 'url'> = {},
    isUrgent = false,
  ): Promise<void> {
    const owner = this.#currentUserId;
    if (await this.#queue(AI_IMAGES, { ...metadata, id, url }, owner, isUrgent)) this.#start(owner);
  }

  async queueUploadedImageDownload(
    id: string,
    url: string,
    metadata: Omit<CloudUploadedImageRef, 'id' | 'url'> = {},
    isUrgent = false,
  ): Promise<void> {
    const owner = this.#currentUserId;
    if (await this.#queue(UPLOADED_IMAGES, { ...metadata, id, url }, owner, isUrgent)) this.#start(owner);
  }

  /** Queues the images that haven't been downloaded yet. */
  syncFromCloudResults(images: readonly CloudAiImageRef[], userId: string): Promise<void> {
    return this.#recordImages(AI_IMAGES, images, userId);
  }

  syncUploadedImagesFromCloud(images: readonly CloudUploadedImageRef[], userId: string): Promise<void> {
    return this.#recordImages(UPLOADED_IMAGES, images, userId);
  }

  /** Retries failed downloads at once instead of after the usual pause. */
  async retryFailed(): Promise<void> {
    const owner = this.#currentUserId;
    if (!owner) return;
    for (const task of await getFailedSyncTasks(owner)) {
      await requeueTask(task);
      await updateSyncTask(task.id, { attempts: 0 });
    }
    await this.#emit('progress');
    this.#processDownloadQueue();
  }

  async #recordImages<Ref extends CloudImageRef>(
    kind: CloudImageKind<Ref>,
    images: readonly Ref[],
    userId: string,
  ): Promise<void> {
    const owner = this.#changeOwner(userId);
    console.log(`[SyncManager] Syncing ${images.length} ${kind.names.list}`);
    let isAnyQueued = false;
    for (const image of images) {
      const [isDownloaded, metadata] = await Promise.all([kind.hasBlob(image.id), kind.getMetadata(image.id)]);
      if (owner !== this.#currentUserId) return;
      if (!metadata) await kind.saveMetadata(image, createDownloadState(owner, isDownloaded ? image.id : undefined));
      if (isDownloaded || metadata?.syncStatus === 'syncing') continue;
      if (await this.#queue(kind, image, owner)) isAnyQueued = true;
    }
    await this.#emit('progress');
    // Starts only now: an empty queue counts as the end of the sync, which gives up exports without an image.
    if (isAnyQueued) this.#start(owner);
  }

  /** Queues a download, unless the image is already stored. Resolves to whether it was queued. */
  async #queue<Ref extends CloudImageRef>(
    kind: CloudImageKind<Ref>,
    image: Ref,
    owner: string | null,
    isUrgent = false,
  ): Promise<boolean> {
    const { id, url } = image;
    if (!owner) {
      console.warn(`[SyncManager] No active user, cannot queue ${kind.names.download}`);
      return false;
    }
    if (await kind.hasBlob(id)) {
      console.log(`[SyncManager] ${kind.names.image} already downloaded:`, id);
      return false;
    }
    const metadata = await kind.getMetadata(id);
    if (metadata?.syncStatus === 'synced') return false;
    if (!metadata) await kind.saveMetadata(image, createDownloadState(owner));
    await addSyncTask({
      id: `sync-${createUniqueId()}`,
      imageId: id,
      storageUserId: owner,
      url,
      status: 'pending',
      attempts: 0,
      maxAttempts: MAX_ATTEMPTS,
      priority: isUrgent ? 0 : Date.now(),
      createdAt: new Date(),
      type: kind.type,
    });
    console.log(`[SyncManager] Queued ${kind.names.download}:`, id, isUrgent ? '(high priority)' : '');
    await this.#emit('progress');
    return true;
  }

  #start(owner: string | null): void {
    if (owner !== this.#currentUserId || this.#isPaused) return;
    this.#isActive = true;
    this.#processDownloadQueue();
  }

  /** Works through the queue, one download at a time. A call in the meantime only requests another pass. */
  async #processDownloadQueue(): Promise<void> {
    this.#isPassRequested = true;
    if (this.#isWorking) return;
    this.#isWorking = true;
    try {
      while (this.#isPassRequested) {
        this.#isPassRequested = false;
        await this.#workQueue();
      }
    } catch (error) {
      reportFailure(error);
    } finally {
      this.#isWorking = false;
    }
  }

  async #workQueue(): Promise<void> {
    const owner = this.#currentUserId;
    if (!owner || !this.#isActive || this.#isPaused) return;
    if (isMeteredConnection()) {
      this.pause();
      return;
    }
    const controller = new AbortController();
    const { signal } = controller;
    this.#downloadAbortController = controller;
    if (this.#requeuedFor !== owner) {
      await withDownloadLock(owner, signal, () => requeueInterruptedDownloads(owner));
      if (!signal.aborted) this.#requeuedFor = owner;
    }
    while (!signal.aborted && (await getPendingSyncTasks(owner)).length > 0) {
      if (this.#batchDownloadCount === BATCH_LENGTH) {
        console.log('[SyncManager] Batch complete (5 images), waiting 300ms before next batch');
        this.#batchDownloadCount = 0;
        await new Promise((resolve) => setTimeout(resolve, BATCH_PAUSE_MS));
      }
      await waitForIdleMoment(signal);
      if (isMeteredConnection()) this.pause();
      await withDownloadLock(owner, signal, () => this.#executeNextDownload(owner, signal));
    }
    if (!signal.aborted) await this.#handleEmptyQueue(owner, signal);
  }

  /** The task is chosen only now because an urgent one may have been queued in the meantime. */
  async #executeNextDownload(owner: string, signal: AbortSignal): Promise<void> {
    const [task] = await getPendingSyncTasks(owner);
    if (!task || signal.aborted) return;
    this.#batchDownloadCount += 1;
    await downloadImage(task, signal, (type, error) => this.#emit(type, error));
  }

  async #handleEmptyQueue(owner: string, signal: AbortSignal): Promise<void> {
    const [failed] = await getFailedSyncTasks(owner);
    if (signal.aborted || this.#isPassRequested) return;
    if (failed) {
      const delay = DOWNLOAD_RETRY_DELAYS_MS[Math.max(0, failed.attempts - 1)] ?? DOWNLOAD_RETRY_DELAYS_MS[2];
      console.log(`[SyncManager] Scheduling retry in ${delay}ms for task:`, failed.id);
      window.clearTimeout(this.#retryTimeoutId);
      this.#retryTimeoutId = window.setTimeout(() => {
        this.#retryFailedTask(owner, failed.id).catch(reportFailure);
      }, delay);
      return;
    }
    console.log('[SyncManager] Queue empty, sync complete');
    this.#isActive = false;
    this.#batchDownloadCount = 0;
    this.#finish(owner).catch(reportFailure);
  }

  async #retryFailedTask(owner: string, id: string): Promise<void> {
    if (owner !== this.#currentUserId || !this.#isActive || this.#isPaused) return;
    const failed = await getFailedSyncTasks(owner);
    // Another tab may have retried the task already.
    const task = failed.find((candidate) => candidate.id === id);
    if (task) await requeueTask(task);
    await this.#emit('progress');
    this.#processDownloadQueue();
  }

  async #finish(owner: string): Promise<void> {
    await clearCompletedSyncTasks(owner);
    await this.#onMaterialsSyncComplete(owner);
    if (owner === this.#currentUserId) await this.#emit('complete');
  }

  /** Copies the exports, which need the images that they were made of. */
  async #onMaterialsSyncComplete(owner: string): Promise<void> {
    if (owner !== this.#currentUserId) return;
    if (this.#materialsCompleteTriggered) {
      console.log('[SyncManager] Materials sync complete already triggered, skipping');
      return;
    }
    this.#materialsCompleteTriggered = true;
    console.log('[SyncManager] All materials synced, triggering history sync');
    try {
      const { syncCloudHistoryToLocal } = await import('./cloud-history-copy');
      await syncCloudHistoryToLocal(owner);
    } catch (error) {
      console.log('[SyncManager] History sync skipped:', errorMessage(error, 'module not found'));
    }
  }

  #changeOwner(userId: string): string {
    const owner = toStorageUserId(userId);
    if (owner !== this.#currentUserId) {
      this.#end();
      this.#currentUserId = owner;
    }
    return owner;
  }

  #end(): void {
    this.#downloadAbortController?.abort();
    window.clearTimeout(this.#retryTimeoutId);
    this.#isActive = false;
    this.#isPaused = false;
    this.#currentUserId = null;
    this.#batchDownloadCount = 0;
    this.#materialsCompleteTriggered = false;
  }

  /** Listeners are called once the progress has been read. */
  async #emit(type: SyncManagerEvent['type'], error?: string): Promise<void> {
    if (this.#listeners.size === 0) return;
    const event = { type, progress: await this.#getProgress(), ...(error !== undefined && { error }) };
    for (const listener of [...this.#listeners]) listener(event);
  }

  async #getProgress(): Promise<SyncProgressCounts> {
    const owner = this.#currentUserId;
    return (owner && (await getSyncProgress(owner).catch(() => null))) || NOTHING;
  }
}

export { SyncManager as AISyncManager, SyncManager as MaterialsSyncManager };

export const syncManager = new SyncManager();

onSessionUserLeave(() => syncManager.stop());

const reportFailure = (error: unknown) => console.error('[SyncManager] Sync failed:', error);

const createDownloadState = (storageUserId: string, localBlobId?: string): NewDownloadState => ({
  storageUserId,
  syncStatus: localBlobId ? 'synced' : 'pending',
  syncAttempts: 0,
  ...(localBlobId && { localBlobId }),
});

const waitForIdleMoment = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    const cancel = scheduleAfterPageSettled(resolve, { idleTimeoutMs: IDLE_TIMEOUT_MS });
    signal.addEventListener('abort', () => {
      cancel();
      resolve();
    });
  });

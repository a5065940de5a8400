import { sha256Hex } from '@/lib/utils/hash-text';
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { decodeDataUrl } from '@/lib/utils/image/decode-data-url';
import { createRandomToken } from '@/lib/utils/random-token';
import { updateRecord } from './indexed-db-store';
import type { PendingUploadRecord } from './material-records';
import { materialsStore } from './materials-store';
import { toStorageUserId } from './owner';
import { toTimestamp } from './to-timestamp';

type UserId = string | null;

const STORE = 'pendingUploads';
const MAX_RETRIES = 5;
const LIMIT_PER_OWNER = 20;

/** Resolves to the id of the queued upload. A file that is already queued isn't added again. */
export async function addPendingUpload(file: File, userId: UserId | undefined, error: string): Promise<string> {
  const owner = toStorageUserId(userId);
  const [fileHash, imageDataUrl] = await Promise.all([file.arrayBuffer().then(sha256Hex), readAsDataUrl(file)]);
  const now = new Date();
  const upload: PendingUploadRecord = {
    id: `pending-${now.getTime()}-${createRandomToken()}`,
    imageDataUrl,
    filename: file.name,
    mimeType: file.type,
    fileSize: file.size,
    fileHash,
    retryCount: 0,
    lastAttempt: now,
    createdAt: now,
    storageUserId: owner,
    error,
  };
  return materialsStore.transaction(STORE, 'readwrite', async (tx) => {
    const uploads = tx.objectStore(STORE);
    const own = await uploads.index('storageUserId').getAll(owner);
    const tried = own.filter(isRetried);
    const existing = tried.find((pending) => pending.fileHash === fileHash);
    if (existing) {
      console.log('[PendingUpload] Duplicate detected, skipping:', existing.id, fileHash, file.name);
      return existing.id;
    }
    const kept = sortByAge([...tried, upload]).slice(-LIMIT_PER_OWNER);
    const dropped = own.filter((pending) => !kept.includes(pending));
    await Promise.all([...dropped.map(({ id }) => uploads.delete(id)), uploads.add(upload)]);
    return upload.id;
  });
}

export const getPendingUpload = (id: string): Promise<PendingUploadRecord | undefined> => materialsStore.get(STORE, id);

/** Whether an image stored in this page is queued for upload. */
export async function isUploadPending(imageId: string, userId: UserId): Promise<boolean> {
  const fileHash = (await materialsStore.get('uploadedImages', imageId))?.fileHash;
  const same = fileHash ? await materialsStore.getAllFromIndex(STORE, 'fileHash', fileHash) : [];
  return same.some((upload) => isRetried(upload) && upload.storageUserId === toStorageUserId(userId));
}

/** The uploads that are still retried, oldest first. */
export async function getPendingUploads(userId?: UserId): Promise<readonly PendingUploadRecord[]> {
  const own = await materialsStore.getAllFromIndex(STORE, 'storageUserId', toStorageUserId(userId));
  return sortByAge(own.filter(isRetried));
}

export const getPendingUploadsCount = async (userId?: UserId): Promise<number> =>
  (await getPendingUploads(userId)).length;

export async function updatePendingUploadRetry(id: string, error: string): Promise<void> {
  await updateRecord(materialsStore, STORE, id, (upload) => ({
    ...upload,
    retryCount: upload.retryCount + 1,
    lastAttempt: new Date(),
    error,
  }));
}

export const removePendingUpload = (id: string): Promise<void> => materialsStore.delete(STORE, id);

export async function clearAllPendingUploads(userId?: UserId): Promise<void> {
  await materialsStore.transaction(STORE, 'readwrite', async (tx) => {
    const uploads = tx.objectStore(STORE);
    const own = await uploads.index('storageUserId').getAllKeys(toStorageUserId(userId));
    await Promise.all(own.map((id) => uploads.delete(id)));
  });
}

export const pendingUploadToFile = ({ imageDataUrl, filename, mimeType }: PendingUploadRecord): File =>
  new File([decodeDataUrl(imageDataUrl)], filename, { type: mimeType });

const isRetried = ({ retryCount }: PendingUploadRecord) => retryCount < MAX_RETRIES;

const sortByAge = (uploads: readonly PendingUploadRecord[]) =>
  uploads.toSorted((a, b) => toTimestamp(a.createdAt) - toTimestamp(b.createdAt));

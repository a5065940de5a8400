/** The downloaded images of the account. */
import { materialsStore } from './materials-store';
import { toStorageUserId } from './owner';

type UserId = string | null;

function createImageBlobs(store: 'aiImageBlobs' | 'uploadedImageCloudBlobs') {
  const get = async (id: string): Promise<Blob | undefined> => (await materialsStore.get(store, id))?.blob;
  return {
    async save(id: string, blob: Blob, userId?: UserId): Promise<void> {
      const storageUserId = toStorageUserId(userId);
      await materialsStore.put(store, { id, blob, storageUserId, createdAt: new Date(), size: blob.size });
    },
    get,
    has: async (id: string): Promise<boolean> => (await materialsStore.count(store, id)) > 0,
    /** The caller must revoke the URL. */
    async createUrl(id: string): Promise<string | undefined> {
      const blob = await get(id);
      return blob && URL.createObjectURL(blob);
    },
    delete: (id: string): Promise<void> => materialsStore.delete(store, id),
  };
}

export const {
  save: saveAIImageBlob,
  get: getAIImageBlob,
  has: hasLocalBlob,
  createUrl: getLocalBlobUrl,
  delete: deleteAIImageBlob,
} = createImageBlobs('aiImageBlobs');

export const {
  save: saveUploadedImageCloudBlob,
  get: getUploadedImageCloudBlob,
  has: hasUploadedImageCloudLocalBlob,
  createUrl: getUploadedImageCloudLocalBlobUrl,
  delete: deleteUploadedImageCloudBlob,
} = createImageBlobs('uploadedImageCloudBlobs');

export interface ExportImageIds {
  readonly aiGeneratedImageId: string | null;
  readonly sourceImageId: string | null;
}

/** Finds the image from which an export was made, if the owner has downloaded it. */
export async function findStoredImage(
  { aiGeneratedImageId, sourceImageId }: ExportImageIds,
  owner: string,
): Promise<{ readonly kind: 'ai' | 'uploaded'; readonly blob: Blob } | null> {
  const ai = aiGeneratedImageId ? await materialsStore.get('aiImageBlobs', aiGeneratedImageId) : undefined;
  if (ai?.storageUserId === owner) return { kind: 'ai', blob: ai.blob };
  const source = sourceImageId ? await materialsStore.get('uploadedImageCloudBlobs', sourceImageId) : undefined;
  return source?.storageUserId === owner ? { kind: 'uploaded', blob: source.blob } : null;
}

/** The total size of the AI images, in bytes. */
export async function getStoredBlobsSize(userId?: UserId): Promise<number> {
  const blobs = await materialsStore.getAllFromIndex('aiImageBlobs', 'storageUserId', toStorageUserId(userId));
  return blobs.reduce((sum, { size }) => sum + size, 0);
}

const SYNC_STORES = [
  'aiImageMetadata',
  'syncTasks',
  'aiImageBlobs',
  'uploadedImageCloudMetadata',
  'uploadedImageCloudBlobs',
] as const;

/** Deletes the downloaded images of the account, and the queue of downloads. */
export async function clearAllSyncData(userId?: UserId): Promise<void> {
  const owner = toStorageUserId(userId);
  await materialsStore.transaction([...SYNC_STORES], 'readwrite', async (tx) => {
    for (const name of SYNC_STORES) {
      const store = tx.objectStore(name);
      const own = await store.index('storageUserId').getAllKeys(owner);
      await Promise.all(own.map((key) => store.delete(key)));
    }
  });
}

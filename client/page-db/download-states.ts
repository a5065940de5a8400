/** The account's images that this page knows of, and the state of their downloads. */

import { updateRecord } from './indexed-db-store';
import type { AiImageMetadataRecord, MaterialsSchema, SyncStatus } from './material-records';
import { materialsStore } from './materials-store';
import { toStorageUserId } from './owner';
import { toTimestamp } from './to-timestamp';

type UserId = string | null;

export interface SyncProgressCounts {
  readonly total: number;
  readonly pending: number;
  readonly syncing: number;
  readonly synced: number;
  readonly failed: number;
}

/** AI images and uploaded images have separate stores, which work alike. */
function createDownloadStates<Name extends 'aiImageMetadata' | 'uploadedImageCloudMetadata'>(store: Name) {
  type Metadata = MaterialsSchema[Name]['value'];
  const getOwn = (userId?: UserId): Promise<Metadata[]> =>
    materialsStore.getAllFromIndex(store, 'storageUserId', IDBKeyRange.only(toStorageUserId(userId)));
  return {
    async save(record: Metadata): Promise<void> {
      await materialsStore.put(store, record);
    },
    get: (id: string): Promise<Metadata | undefined> => materialsStore.get(store, id),
    /** Newest first. */
    async getAll(userId?: UserId): Promise<readonly Metadata[]> {
      return (await getOwn(userId)).sort((a, b) => toTimestamp(b.createdAt) - toTimestamp(a.createdAt));
    },
    async updateStatus(id: string, syncStatus: SyncStatus, syncError?: string): Promise<void> {
      await updateRecord(materialsStore, store, id, (record) => ({
        ...record,
        syncStatus,
        syncAttempts: record.syncAttempts + (syncStatus === 'syncing' ? 1 : 0),
        lastSyncAttempt: new Date(),
        syncError,
      }));
    },
    async markSynced(id: string, localBlobId: string): Promise<void> {
      await updateRecord(materialsStore, store, id, (record) => ({
        ...record,
        syncStatus: 'synced',
        localBlobId,
        lastSyncAttempt: new Date(),
        syncError: undefined,
      }));
    },
    delete: (id: string): Promise<void> => materialsStore.delete(store, id),
    async getProgress(userId?: UserId): Promise<SyncProgressCounts> {
      const records = await getOwn(userId);
      const count = (status: SyncStatus) => records.filter(({ syncStatus }) => syncStatus === status).length;
      return {
        total: records.length,
        pending: count('pending'),
        syncing: count('syncing'),
        synced: count('synced'),
        failed: count('failed'),
      };
    },
  };
}

export const {
  save: saveAIImageMetadata,
  get: getAIImageMetadata,
  getAll: getAllAIImageMetadata,
  updateStatus: updateAIImageMetadataSyncStatus,
  markSynced: markAIImageMetadataSynced,
  delete: deleteAIImageMetadata,
  getProgress: getSyncProgress,
} = createDownloadStates('aiImageMetadata');

export const {
  save: saveUploadedImageCloudMetadata,
  get: getUploadedImageCloudMetadata,
  getAll: getAllUploadedImageCloudMetadata,
  updateStatus: updateUploadedImageCloudMetadataSyncStatus,
  markSynced: markUploadedImageCloudMetadataSynced,
  delete: deleteUploadedImageCloudMetadata,
  getProgress: getUploadedImageCloudSyncProgress,
} = createDownloadStates('uploadedImageCloudMetadata');

/** Newest first. */
export async function getRecentAIImageMetadata(
  maxResults = 50,
  userId?: UserId,
): Promise<readonly AiImageMetadataRecord[]> {
  const owner = toStorageUserId(userId);
  const isOwn = ({ storageUserId }: AiImageMetadataRecord) => storageUserId === owner;
  const found = await materialsStore.iterateIndexWithFilter('aiImageMetadata', 'createdAt', isOwn, { maxResults });
  return found.items;
}

export async function getAIImageMetadataBySyncStatus(
  status: SyncStatus,
  userId?: UserId,
): Promise<readonly AiImageMetadataRecord[]> {
  const owner = toStorageUserId(userId);
  const records = await materialsStore.getAllFromIndex('aiImageMetadata', 'syncStatus', status);
  return records.filter(({ storageUserId }) => storageUserId === owner);
}

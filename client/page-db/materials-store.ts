import { createIndexedDbStore, type ObjectStoreSpec } from './indexed-db-store';
import type { MaterialsSchema } from './material-records';

const byId = (...fields: readonly string[]): ObjectStoreSpec => ({
  keyPath: 'id',
  autoIncrement: false,
  indexes: fields.map((field) => ({ name: field, keyPath: field })),
});

export const materialsStore = createIndexedDbStore<MaterialsSchema>({
  name: 'glimbra-materials',
  version: 10,
  stores: {
    uploadedImages: byId('createdAt', 'lastUsedAt', 'fileHash', 'storageUserId'),
    pendingUploads: byId('createdAt', 'storageUserId', 'fileHash'),
    aiImageMetadata: byId('storageUserId', 'syncStatus', 'createdAt'),
    syncTasks: byId('status', 'storageUserId', 'priority', 'type'),
    aiImageBlobs: byId('storageUserId', 'createdAt'),
    uploadedImageCloudMetadata: byId('storageUserId', 'syncStatus', 'createdAt'),
    uploadedImageCloudBlobs: byId('storageUserId', 'createdAt'),
  },
  deprecatedStores: ['aiImages'],
});

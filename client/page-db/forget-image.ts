/** Deleting images whole: with their copies, and with what was still to be done with them. */
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import { replaceHistoryImages } from './history-db';
import type { PendingUploadRecord } from './material-records';
import {
  deleteAIImageBlob,
  deleteAIImageMetadata,
  deleteUploadedImage,
  deleteUploadedImageCloudBlob,
  deleteUploadedImageCloudMetadata,
  getPendingUploads,
  removePendingUpload,
} from './materials-db';
import { materialsStore } from './materials-store';

/** What deletes the parts of a downloaded copy. */
const COPIES: Readonly<Record<CloudMaterialKind, readonly ((id: string) => Promise<unknown>)[]>> = {
  ai: [deleteAIImageMetadata, deleteAIImageBlob],
  uploaded: [deleteUploadedImageCloudMetadata, deleteUploadedImageCloudBlob],
};

/** Deletes the downloaded copy of an image that the account no longer has. */
export async function forgetCloudImage(id: string, type: CloudMaterialKind): Promise<void> {
  await Promise.all(COPIES[type].map((remove) => remove(id)));
}

/** Deletes an image that only this page has. If it waits to be uploaded, it no longer does. */
export async function forgetPageImage(id: string): Promise<void> {
  const image = await materialsStore.get('uploadedImages', id);
  const waiting = image ? await getPendingUploads(image.storageUserId) : [];
  const same = waiting.filter(({ fileHash }) => fileHash === image?.fileHash);
  await Promise.all(same.map((upload) => removePendingUpload(upload.id)));
  await deleteUploadedImage(id);
}

/**
 * Deletes what the page kept until the account had it: once the user deletes the image there, it would come back. From
 * now on, exports name it by its id in the account.
 */
export async function forgetUploadedFile(
  { fileHash, storageUserId }: PendingUploadRecord,
  cloudId: string | null,
): Promise<void> {
  const copies = await materialsStore.getAllFromIndex('uploadedImages', 'fileHash', fileHash);
  const own = copies.filter((copy) => copy.storageUserId === storageUserId);
  const ids = new Set(own.map(({ id }) => id));
  if (cloudId) await replaceHistoryImages(ids, cloudId, storageUserId);
  await Promise.all([...ids].map(deleteUploadedImage));
}

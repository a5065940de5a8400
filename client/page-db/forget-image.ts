import type { CloudMaterialKind } from '@/desktop/shared/materials';
import {
  deleteAIImageBlob,
  deleteAIImageMetadata,
  deleteUploadedImageCloudBlob,
  deleteUploadedImageCloudMetadata,
} from './materials-db';

/** Deletes the downloaded copy of an image that the account no longer has. */
export async function forgetCloudImage(id: string, type: CloudMaterialKind): Promise<void> {
  if (type === 'ai') await Promise.all([deleteAIImageMetadata(id), deleteAIImageBlob(id)]);
  else await Promise.all([deleteUploadedImageCloudMetadata(id), deleteUploadedImageCloudBlob(id)]);
}

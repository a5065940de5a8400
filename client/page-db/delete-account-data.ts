import { clearAllHistory } from './history-db';
import { clearAllSyncData } from './image-blobs';
import { clearAllPendingUploads } from './upload-queue';
import { clearAllMaterials } from './uploaded-images';

/** Deletes the user's images, exports and queues from the page's databases. Guests' data remains. */
export async function deleteAccountData(userId: string | null): Promise<void> {
  if (!userId) return;
  const clearings = [clearAllMaterials, clearAllPendingUploads, clearAllSyncData, clearAllHistory];
  await Promise.all(clearings.map((clear) => clear(userId)));
}

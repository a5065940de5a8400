import { clearAllHistory } from './history-db';
import { clearAllSyncData } from './image-blobs';
import { clearAllPendingUploads } from './upload-queue';
import { clearAllMaterials } from './uploaded-images';

/** Leaves nothing of the user in this browser. What guests left stays. */
export async function forgetAccountData(userId: string | null): Promise<void> {
  if (!userId) return;
  const clearings = [clearAllMaterials, clearAllPendingUploads, clearAllSyncData, clearAllHistory];
  await Promise.all(clearings.map((clear) => clear(userId)));
}

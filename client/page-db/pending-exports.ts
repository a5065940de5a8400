/** Reports exports to the account once it has their images, for pages without a host. */
import { type StorageNamespace, toUserNamespace } from '@/desktop/shared/status';
import { saveCloudHistoryEntry } from '../history/cloud-history-entry';
import { resolveCloudImageIds } from '../materials/cloud-images';
import { readNote, writeNote } from '../page/notes';
import { findHistoryEntryByExportId } from './history-db';

const NOTE = 'pending-exports';
/** Limits the queue because the images of some exports never get into the account. */
const MAX_PENDING = 50;

export const addPendingExport = (exportId: string, account: StorageNamespace): Promise<void> =>
  changeList(account, (pending) => [...pending, exportId].slice(-MAX_PENDING));

/** Sends the exports whose images are in the account. An export that the service refuses doesn't hold up the others. */
export async function sendPendingExports(userId: string): Promise<void> {
  for (const exportId of await readList(toUserNamespace(userId))) {
    try {
      if ((await sendPendingExport(exportId, userId)) === 'forbidden') return;
    } catch (error) {
      const hasResponse = error instanceof Error && typeof error.cause === 'number';
      if (!hasResponse) throw error;
      console.warn('Failed to upload an export to the account:', error);
    }
  }
}

/** An export that can't be sent stays in the queue. */
export async function sendPendingExport(
  exportId: string,
  userId: string,
): Promise<'done' | 'without image' | 'forbidden'> {
  const account = toUserNamespace(userId);
  const entry = await findHistoryEntryByExportId(exportId, userId);
  if (entry) {
    const { sourceImageId, aiGeneratedImageId, selectedSizes = {}, customSizes = {}, previewImage = null } = entry;
    const images = { currentSourceImageId: sourceImageId, currentAiImageId: aiGeneratedImageId };
    const imageIds = await resolveCloudImageIds(images);
    if (!imageIds.sourceImageId && !imageIds.aiGeneratedImageId) return 'without image';
    const snapshot = { ...entry, selectedSizes, customSizes };
    const { imageName: displayName, generatedIconsCount: iconCount } = entry;
    const upload = { exportId, displayName, previewImage, snapshot, iconCount };
    if ((await saveCloudHistoryEntry(upload, imageIds, account)) === null) return 'forbidden';
  }
  await changeList(account, (pending) => pending.filter((id) => id !== exportId));
  return 'done';
}

async function changeList(account: StorageNamespace, change: (pending: readonly string[]) => readonly string[]) {
  const pending = change(await readList(account));
  await writeNote(account, NOTE, pending.length > 0 ? pending.join(' ') : null);
}

const readList = async (account: StorageNamespace): Promise<readonly string[]> =>
  (await readNote(account, NOTE))?.split(' ') ?? [];

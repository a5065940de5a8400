/** The history of pages without a host, which store it themselves. */
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import type { AccountScope } from '../account/account-scope';
import { clearAllHistory, deleteHistoryEntry, getHistoryEntries, updateHistoryEntryName } from '../page-db/history-db';
import { findStoredImage } from '../page-db/image-blobs';
import { toStorageUserId } from '../page-db/owner';
import { describeCloudExport, type ListedCloudHistory } from './cloud-history-record';
import type { HistoryGenerationRecord } from './history-record';
import type { HistoryListItem } from './history-rows';

const LIMIT = 50;

export const loadPageHistory = ({ userId }: AccountScope) => getHistoryEntries(LIMIT, userId);

/** Restores the full image, even if the entry contains only a small copy. */
export async function restorePageHistory(
  { localEntry, cloudEntry, timestamp, imageName }: HistoryListItem,
  { userId }: AccountScope,
): Promise<HistoryGenerationRecord> {
  const entry = localEntry ?? (cloudEntry && { timestamp, imageName, ...describeCloudExport(cloudEntry) });
  if (!entry) throw new Error('No image URL available for restoration');
  const stored = await findStoredImage(entry, toStorageUserId(userId));
  const image = stored?.blob ?? (await downloadImage(cloudEntry));
  return { ...entry, imagePreview: await readAsDataUrl(image), isThumbnail: false };
}

async function downloadImage(entry: ListedCloudHistory | undefined): Promise<Blob> {
  const image = entry?.aiImage ?? entry?.sourceImage;
  if (!image) throw new Error('No image URL available for restoration');
  const response = await fetch(image.imageUrl);
  if (!response.ok) throw new Error('Failed to fetch image');
  return response.blob();
}

/** Rejects when a signed-in user renames an export of a guest. */
export async function renamePageHistory({ id }: HistoryGenerationRecord, name: string, { userId }: AccountScope) {
  if (id === undefined || !(await updateHistoryEntryName(id, name, userId))) throw new Error('Failed to rename');
}

export const deletePageHistory = async ({ id }: HistoryGenerationRecord) => {
  if (id !== undefined) await deleteHistoryEntry(id);
};

/** Also deletes exports that the list doesn't show. */
export const clearPageHistory = ({ userId }: AccountScope) => clearAllHistory(userId);

/** Copies the account's exports into the page's own history, provided that their images were downloaded. */

import { loadImageElement } from '@/lib/utils/image/prepare-image';
import { isRecord, toNumber } from '@/lib/utils/records';
import { getSessionUserId } from '@/stores/session';
import { captureAccount } from '../account/account-scope';
import { describeCloudExport, type ListedCloudHistory } from '../history/cloud-history-record';
import { loadCloudHistory } from '../history/load-history';
import { lowPriorityFetch } from '../page/low-priority-fetch';
import { addHistoryEntry, hasHistoryEntryByExportId } from './history-db';
import { findStoredImage } from './image-blobs';
import { toStorageUserId } from './owner';

interface HistorySyncMetadata {
  /** Milliseconds since 1970; 0 before the first sync. */
  readonly lastHistorySyncTime: number;
  /** Exports that need no further attempt: copied, already in the history, or without an image. */
  readonly syncedCloudHistoryIds: readonly string[];
}

const METADATA_KEY = 'glimbra-history-sync-metadata';
const HISTORY_SYNC_COOLDOWN_MS = 300_000;
const THUMBNAIL_SIZE = 128;
const THUMBNAIL_QUALITY = 0.7;

/** Never rejects: failures are only logged. */
export async function syncCloudHistoryToLocal(userId: string | null | undefined): Promise<void> {
  const owner = toStorageUserId(userId);
  try {
    // Without the lock, two tabs would copy the same exports.
    await navigator.locks.request('glimbra-history-copy', { ifAvailable: true }, async (lock) => {
      if (lock) await copyWhenDue(owner);
      else console.log('[HistorySync] Already syncing, skipping');
    });
  } catch (error) {
    console.error('[HistorySync] Sync failed:', error);
  }
}

async function copyWhenDue(owner: string): Promise<void> {
  const { lastHistorySyncTime, syncedCloudHistoryIds } = readMetadata();
  if (lastHistorySyncTime !== 0 && Date.now() - lastHistorySyncTime < HISTORY_SYNC_COOLDOWN_MS) {
    console.log('[HistorySync] Recently synced, skipping (cooldown active)');
    return;
  }
  console.log('[HistorySync] Starting cloud history sync for user:', owner);
  const grace = await lowPriorityFetch('/api/subscription/grace-period');
  if (!grace.ok) {
    console.log('[HistorySync] Failed to fetch grace period status');
    return;
  }
  const status: unknown = await grace.json();
  assertCurrent(owner);
  if (!isRecord(status) || status.isActive !== true) {
    console.log('[HistorySync] Grace period not active, skipping history sync');
    saveMetadata({ lastHistorySyncTime: Date.now(), syncedCloudHistoryIds });
    return;
  }
  console.log('[HistorySync] Grace period active, syncing history...');
  const entries = await loadCloudHistory(captureAccount());
  assertCurrent(owner);
  console.log(`[HistorySync] Found ${entries.length} cloud history entries`);
  if (entries.length > 0) await copyEntries(entries, owner);
}

async function copyEntries(entries: readonly ListedCloudHistory[], owner: string): Promise<void> {
  const handledIds = new Set(readMetadata().syncedCloudHistoryIds);
  let copied = 0;
  let skipped = 0;
  for (const entry of entries) {
    const { id } = entry;
    try {
      if (handledIds.has(id)) {
        console.log(`[HistorySync] Already processed cloud ID: ${id}`);
        skipped += 1;
        continue;
      }
      if (await copyEntry(entry, owner)) copied += 1;
      else skipped += 1;
      handledIds.add(id);
    } catch (error) {
      assertCurrent(owner);
      console.error(`[HistorySync] Failed to sync entry: ${id}`, error);
    }
  }
  saveMetadata({ lastHistorySyncTime: Date.now(), syncedCloudHistoryIds: [...handledIds] });
  console.log(`[HistorySync] Sync complete. Synced: ${copied}, Skipped: ${skipped}`);
}

/** Resolves to false when the entry needn't be copied, or never can be. */
async function copyEntry(entry: ListedCloudHistory, owner: string): Promise<boolean> {
  const { id, previewImage, sourceImage, aiImage } = entry;
  const exportId = entry.exportId || id;
  if (await hasHistoryEntryByExportId(exportId, owner)) {
    console.log(`[HistorySync] Already exists locally: ${exportId}`);
    return false;
  }
  const image = await findStoredImage(entry, owner);
  if (!image) {
    console.log(`[HistorySync] No local material for: ${id}`);
    return false;
  }
  const name =
    image.kind === 'ai'
      ? aiImage?.displayName || entry.displayName
      : sourceImage?.displayName || entry.displayName || sourceImage?.filename;
  const thumbnail = await makeHistorySyncThumbnail(image.blob).catch((error) => {
    console.error(`[HistorySync] Failed to generate preview for: ${id}`, error);
    return null;
  });
  if (!thumbnail) return false;
  assertCurrent(owner);
  await addHistoryEntry(
    {
      exportId,
      timestamp: entry.createdAt,
      imageName: name || 'Synced Image',
      previewImage: previewImage || thumbnail,
      imagePreview: thumbnail,
      isThumbnail: true,
      ...describeCloudExport(entry),
    },
    owner,
  );
  console.log(`[HistorySync] Synced history entry: ${id}`);
  return true;
}

/** Scales the image up or down to fit into a square. */
export async function makeHistorySyncThumbnail(blob: Blob): Promise<string> {
  const image = await loadImageElement(blob, 'Failed to load image');
  try {
    const { naturalWidth, naturalHeight } = image;
    const scale = Math.min(THUMBNAIL_SIZE / naturalWidth, THUMBNAIL_SIZE / naturalHeight);
    const canvas = document.createElement('canvas');
    canvas.width = Math.round(naturalWidth * scale);
    canvas.height = Math.round(naturalHeight * scale);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('Failed to get canvas context');
    // JPEG has no transparency: transparent areas would turn black.
    context.fillStyle = 'white';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL('image/jpeg', THUMBNAIL_QUALITY);
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

/** Throws when the account has changed: responses would belong to the new user, but be stored for the former one. */
function assertCurrent(owner: string): void {
  if (toStorageUserId(getSessionUserId()) !== owner) throw new Error('Another account is signed in');
}

function readMetadata(): HistorySyncMetadata {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(METADATA_KEY) ?? '{}');
    const { lastHistorySyncTime, syncedCloudHistoryIds } = isRecord(stored) ? stored : {};
    const ids: readonly unknown[] = Array.isArray(syncedCloudHistoryIds) ? syncedCloudHistoryIds : [];
    return {
      lastHistorySyncTime: toNumber(lastHistorySyncTime),
      syncedCloudHistoryIds: ids.filter((id) => typeof id === 'string'),
    };
  } catch (error) {
    console.error('[HistorySync] Failed to read sync metadata:', error);
    return { lastHistorySyncTime: 0, syncedCloudHistoryIds: [] };
  }
}

function saveMetadata(metadata: HistorySyncMetadata): void {
  try {
    localStorage.setItem(METADATA_KEY, JSON.stringify(metadata));
  } catch (error) {
    console.error('[HistorySync] Failed to save sync metadata:', error);
  }
}

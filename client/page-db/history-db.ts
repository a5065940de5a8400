/** The export history of pages without a host. Without a database, it is silently left empty. */
import type { DBSchema } from 'idb';
import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { normalizeProcessingOptions } from '@/lib/generator/processing-options';
import { createIndexedDbStore, updateRecord } from './indexed-db-store';
import { countVisible, listOwnKeys } from './owned-keys';
import { isVisibleToOwner, mayRename, toStorageUserId } from './owner';
import { hasIndexedDb } from './storage-errors';

type UserId = string | null;

interface HistorySchema extends DBSchema {
  readonly generations: {
    readonly key: number;
    readonly value: HistoryGenerationRecord;
    readonly indexes: { readonly timestamp: number; readonly storageUserId: string; readonly exportId: string };
  };
}

const STORE = 'generations';

const historyStore = createIndexedDbStore<HistorySchema>({
  name: 'glimbra-history',
  version: 3,
  stores: {
    generations: {
      keyPath: 'id',
      autoIncrement: true,
      indexes: ['timestamp', 'storageUserId', 'exportId'].map((field) => ({ name: field, keyPath: field })),
    },
  },
});

/** Resolves to the entry's key, or to -1 without a database. */
export async function addHistoryEntry(
  entry: Omit<HistoryGenerationRecord, 'id' | 'storageUserId'>,
  userId?: UserId,
): Promise<number> {
  if (!hasIndexedDb()) return -1;
  return historyStore.add(STORE, { ...entry, storageUserId: toStorageUserId(userId) });
}

/** Newest first. */
export async function getHistoryEntries(
  limit?: number | null,
  userId?: UserId,
): Promise<readonly HistoryGenerationRecord[]> {
  if (!hasIndexedDb()) return [];
  const owner = toStorageUserId(userId);
  const isVisible = (entry: HistoryGenerationRecord) => isVisibleToOwner(entry, owner);
  try {
    const options = { maxResults: limit ?? Number.POSITIVE_INFINITY };
    const { items } = await historyStore.iterateIndexWithFilter(STORE, 'timestamp', isVisible, options);
    return items.map(normalizeHistoryRecord);
  } catch (error) {
    console.error('Failed to get history entries:', error);
    return [];
  }
}

export async function getHistoryCount(userId?: UserId): Promise<number> {
  if (!hasIndexedDb()) return 0;
  const owner = toStorageUserId(userId);
  return historyStore.transaction(STORE, 'readonly', (tx) => countVisible(tx.objectStore(STORE), owner));
}

/** Finds the latest export of either image. */
export async function findHistoryEntryByImageIds(
  sourceImageId: string | null | undefined,
  aiGeneratedImageId: string | null | undefined,
  userId?: UserId,
): Promise<HistoryGenerationRecord | undefined> {
  if (!hasIndexedDb() || !(sourceImageId || aiGeneratedImageId)) return undefined;
  const owner = toStorageUserId(userId);
  const isWanted = (entry: HistoryGenerationRecord) =>
    isVisibleToOwner(entry, owner) &&
    ((Boolean(sourceImageId) && entry.sourceImageId === sourceImageId) ||
      (Boolean(aiGeneratedImageId) && entry.aiGeneratedImageId === aiGeneratedImageId));
  // Loads one entry at a time because each contains its image.
  const latest = await historyStore.iterateIndexWithFilter(STORE, 'timestamp', isWanted, { maxResults: 1 });
  const query = latest.items[0]?.timestamp;
  if (query === undefined) return undefined;
  const options = { maxResults: 1, direction: 'next', query } as const;
  const first = await historyStore.iterateIndexWithFilter(STORE, 'timestamp', isWanted, options);
  return first.items.map(normalizeHistoryRecord)[0];
}

export async function hasHistoryEntryByExportId(
  exportId: string | null | undefined,
  userId?: UserId,
): Promise<boolean> {
  if (!hasIndexedDb() || !exportId) return false;
  try {
    return (await findHistoryEntryByExportId(exportId, userId)) !== undefined;
  } catch (error) {
    console.error('[History] Failed to check exportId:', error);
    return false;
  }
}

export async function findHistoryEntryByExportId(
  exportId: string,
  userId?: UserId,
): Promise<HistoryGenerationRecord | undefined> {
  const owner = toStorageUserId(userId);
  const entries = await historyStore.getAllFromIndex(STORE, 'exportId', exportId);
  return entries.map(normalizeHistoryRecord).find((entry) => isVisibleToOwner(entry, owner));
}

/** For a repeated export. Without `previewImage`, the stored preview is kept. */
export async function updateHistoryEntryTimestamp(
  id: number,
  timestamp: number,
  exportId?: string,
  previewImage?: string | null,
): Promise<void> {
  if (!hasIndexedDb()) return;
  await updateRecord(historyStore, STORE, id, (entry) => ({
    ...entry,
    timestamp,
    ...(exportId && { exportId }),
    ...(previewImage !== undefined && { previewImage }),
  }));
}

/** Renames one of the user's own entries. Resolves to false for any other. */
export async function updateHistoryEntryName(id: number, imageName: string, userId?: UserId): Promise<boolean> {
  if (!hasIndexedDb()) return false;
  const owner = toStorageUserId(userId);
  return updateRecord(historyStore, STORE, id, (entry) => (mayRename(entry, owner) ? { ...entry, imageName } : null));
}

/** Updates the owner's exports after local images were uploaded and got a cloud id. */
export async function replaceHistoryImages(ids: ReadonlySet<string>, cloudId: string, owner: string): Promise<void> {
  await historyStore.transaction(STORE, 'readwrite', async (tx) => {
    let cursor = await tx.objectStore(STORE).index('storageUserId').openCursor(owner);
    for (; cursor; cursor = await cursor.continue()) {
      const { sourceImageId } = cursor.value;
      if (sourceImageId && ids.has(sourceImageId)) await cursor.update({ ...cursor.value, sourceImageId: cloudId });
    }
  });
}

export async function deleteHistoryEntry(id: number): Promise<void> {
  if (hasIndexedDb()) await historyStore.delete(STORE, id);
}

/** Deletes the exports made from these images. */
export async function deleteHistoryOfImages(ids: ReadonlySet<string | null>): Promise<void> {
  if (!hasIndexedDb()) return;
  await historyStore.transaction(STORE, 'readwrite', async (tx) => {
    let cursor = await tx.objectStore(STORE).openCursor();
    for (; cursor; cursor = await cursor.continue()) {
      const { sourceImageId, aiGeneratedImageId } = cursor.value;
      if (ids.has(sourceImageId) || ids.has(aiGeneratedImageId)) await cursor.delete();
    }
  });
}

/** Entries without an owner count as the guest's. */
export async function clearAllHistory(userId?: UserId): Promise<void> {
  if (!hasIndexedDb()) return;
  const owner = toStorageUserId(userId);
  await historyStore.transaction(STORE, 'readwrite', async (tx) => {
    const entries = tx.objectStore(STORE);
    await Promise.all((await listOwnKeys(entries, owner)).map((id) => entries.delete(id)));
  });
}

/** Entries of older versions lack some or all of the style options. */
const normalizeHistoryRecord = (entry: HistoryGenerationRecord): HistoryGenerationRecord => ({
  ...entry,
  processingOptions: normalizeProcessingOptions(entry.processingOptions),
});

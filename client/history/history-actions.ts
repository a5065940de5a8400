/** Restores, renames and deletes earlier exports. */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { StorageNamespace } from '@/desktop/shared/status';
import { getCloudImageName } from '@/lib/materials/kinds';
import { mapConcurrently } from '@/lib/utils/map-concurrently';
import { toStorageUserId } from '@/stores/session';
import type { AccountScope } from '../account/account-scope';
import { importRemoteUrlToDesktopMaterial } from '../materials/import-material';
import { readRenameError } from '../materials/rename-error';
import { syncInBackground } from '../sync/sync-in-background';
import { importCloudHistory } from './cloud-history-entry';
import type { ListedCloudHistory } from './cloud-history-record';
import { desktopHistoryToRecord } from './desktop-history-record';
import type { HistoryGenerationRecord } from './history-record';
import type { HistoryListItem } from './history-rows';
import { loadCloudHistory, loadLocalHistory } from './load-history';

/** Resolves to the form that the editor restores. An export that exists only in the cloud is downloaded first. */
export async function restoreHistoryItem(item: HistoryListItem, scope: AccountScope): Promise<HistoryGenerationRecord> {
  if (!getDesktopBridge()) return (await import('./page-history')).restorePageHistory(item, scope);
  if (!item.cloudEntry) throw new Error('No material available for Desktop restoration');
  return restoreCloudHistory(item.cloudEntry, scope);
}

/** Downloads an export of the cloud, and its image, to this device. */
export async function restoreCloudHistory(
  entry: ListedCloudHistory,
  { expectedNamespace }: AccountScope,
): Promise<HistoryGenerationRecord> {
  const bridge = getDesktopBridge();
  if (!bridge) throw new Error('Desktop bridge unavailable');
  const image = await importImage(bridge, entry, expectedNamespace);
  return desktopHistoryToRecord(await importCloudHistory(bridge, entry, image, expectedNamespace));
}

async function importImage(
  bridge: DesktopBridge,
  { aiImage, sourceImage, createdAt }: ListedCloudHistory,
  expectedNamespace: StorageNamespace,
): Promise<{ readonly material: DesktopMaterial; readonly isAi: boolean }> {
  const image = aiImage ?? sourceImage;
  if (!image) throw new Error('No material available for Desktop restoration');
  const { id, imageUrl, displayName, filename, prompt } = image;
  const isAi = aiImage !== null;
  const existing = await bridge.sync.getMaterialByRemoteId(id);
  if (existing) return { material: existing, isAi };
  const remoteKind = isAi ? 'ai' : 'uploaded';
  const material = await importRemoteUrlToDesktopMaterial({
    expectedNamespace,
    remoteId: id,
    remoteKind,
    remoteUrl: imageUrl,
    fileName: (!isAi && filename) || getCloudImageName(remoteKind, id),
    displayName,
    nameWhenNew: isAi ? prompt : filename,
    createdAt,
  });
  if (!material) throw new Error('No material available for Desktop restoration');
  return { material, isAi };
}

/** Rejects with a message for the user. An export on this device is renamed here, and the sync updates the cloud. */
export async function renameHistoryItem(
  { localEntry, cloudEntry }: HistoryListItem,
  name: string,
  scope: AccountScope,
): Promise<void> {
  try {
    if (localEntry?.desktopId) {
      await getDesktopBridge()?.history.rename(localEntry.desktopId, name);
      syncInBackground();
    } else if (localEntry) {
      await (await import('./page-history')).renamePageHistory(localEntry, name, scope);
    } else if (cloudEntry) {
      const response = await fetchJsonWithChecksum('/api/history/rename', {
        method: 'POST',
        body: { historyId: cloudEntry.id, displayName: name },
        expectedNamespace: scope.expectedNamespace,
      });
      if (!response.ok) throw new Error(await readRenameError(response));
    }
  } catch (error) {
    console.error('Failed to rename history entry:', error);
    throw error;
  }
}

/** Where an export is stored: on this device, in the cloud, or both. */
type Places = Pick<HistoryListItem, 'localEntry' | 'cloudEntry'>;

const DELETIONS_AT_ONCE = 20;

/** Resolves to the items that were deleted. */
export async function deleteHistoryItems<Item extends Places>(
  items: readonly Item[],
  scope: AccountScope,
): Promise<readonly Item[]> {
  const areDeleted = await mapConcurrently(items, DELETIONS_AT_ONCE, (item) =>
    deleteHistoryItem(item, scope).catch((error) => {
      console.error('Failed to delete entry:', error);
      return false;
    }),
  );
  syncInBackground();
  return items.filter((_, index) => areDeleted[index]);
}

/** Whether clearing the history deletes the item. Only guests can clear exports of guests, which all users share. */
export const isClearable = ({ localEntry }: HistoryListItem, { userId }: AccountScope): boolean =>
  localEntry?.id === undefined || toStorageUserId(localEntry.storageUserId) === toStorageUserId(userId);

/** Deletes all exports, even those missing from `items`. Resolves to `items`, or to an empty list if any are left. */
export async function clearAllHistoryItems(
  items: readonly HistoryListItem[],
  scope: AccountScope,
): Promise<readonly HistoryListItem[]> {
  try {
    const clearHere = async () =>
      getDesktopBridge()
        ? deleteAll(scope, async () => (await loadLocalHistory(scope)).map((localEntry) => ({ localEntry })))
        : (await import('./page-history')).clearPageHistory(scope);
    await clearHere();
    await deleteAll(scope, async () => (await loadCloudHistory(scope)).map((cloudEntry) => ({ cloudEntry })));
    await clearHere(); // a sync may have added exports in the meantime
    return items;
  } catch (error) {
    console.error('Failed to clear history:', error);
    return [];
  }
}

/** Reloads the list until it contains nothing new, because it may be incomplete, and other devices may add to it. */
async function deleteAll(scope: AccountScope, load: () => Promise<readonly Places[]>): Promise<void> {
  const toId = ({ localEntry, cloudEntry }: Places) => localEntry?.desktopId ?? cloudEntry?.id;
  const deleted = new Set<string | undefined>();
  for (;;) {
    const rest = (await load()).filter((item) => !deleted.has(toId(item)));
    if (rest.length === 0) return;
    const gone = await deleteHistoryItems(rest, scope);
    if (gone.length < rest.length) throw new Error('Some exports could not be deleted');
    for (const item of gone) deleted.add(toId(item));
  }
}

async function deleteHistoryItem({ localEntry, cloudEntry }: Places, scope: AccountScope): Promise<boolean> {
  if (localEntry?.desktopId) {
    await getDesktopBridge()?.history.delete(localEntry.desktopId);
    // The host has recorded the deletion for the cloud, and the sync retries it until it succeeds.
    if (!cloudEntry || localEntry.desktopRemoteId === cloudEntry.id) return true;
  } else if (localEntry) {
    await (await import('./page-history')).deletePageHistory(localEntry);
    if (!cloudEntry) return true;
  }
  return cloudEntry !== undefined && deleteInCloud(cloudEntry.id, scope);
}

async function deleteInCloud(id: string, { expectedNamespace }: AccountScope): Promise<boolean> {
  const response = await universalFetch(`/api/history?id=${encodeURIComponent(id)}`, {
    method: 'DELETE',
    expectedNamespace,
  });
  // Another device may have deleted it already.
  const isGone = response.ok || response.status === 404;
  // Keeps a running sync, whose list still contains the export, from downloading it.
  const mark = { kind: 'history-delete', remoteId: id, status: 'completed', payload: {}, expectedNamespace } as const;
  if (isGone) await getDesktopBridge()?.sync.recordJob(mark);
  return isGone;
}

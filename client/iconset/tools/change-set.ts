/** Renames and deletes whole sets. What lies on this device is changed without the service. */

import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { filledText } from '@/lib/utils/records';
import { dispatchMaterialDeleted, triggerRecentMaterialsUpdate } from '../../materials/material-events';
import { syncInBackground } from '../../sync/sync-in-background';
import { readIconSetAnswer } from '../answers';
import { deleteSheetInCloud, rememberDeletedSet } from '../deleted-sets';
import { abandonIconSetGeneration } from '../generation-handlers';
import { getIconSetGroupsKey } from '../icon-set-groups';
import { listLocalIconSetSheets, loadIconSetSheets } from '../load-sheets';
import { getIconSetCollectionId, type IconSetSheet } from '../sheets';
import type { OwnSet } from './icon-names';

/** Gives the name that counts, or nothing when the set is gone. `sheets` are those that the caller knows. */
export async function renameSet(
  sheet: IconSetSheet,
  displayName: string,
  { sheets, userId }: OwnSet,
  signal: AbortSignal,
): Promise<string | null> {
  const id = getIconSetCollectionId(sheet);
  const bridge = getDesktopBridge();
  const isOfSet = (one: IconSetSheet) => getIconSetCollectionId(one) === id;
  const local = (await listLocalIconSetSheets(userId, signal)).filter(isOfSet);
  for (const { localId } of local) {
    signal.throwIfAborted();
    if (localId) await bridge?.materials.rename(localId, displayName);
  }
  if (local.length > 0) syncInBackground();
  const inCloudOnly = [sheet, ...sheets].find((one) => isOfSet(one) && !local.some((copy) => copy.id === one.id));
  if (!inCloudOnly) return displayName;
  if (!userId) return null;
  // One is enough: the service gives the name to all sheets of the set.
  const response = await fetchJsonWithChecksum('/api/materials/rename', {
    method: 'POST',
    body: { materialId: inCloudOnly.id, materialType: 'ai', displayName },
    signal,
    expectedNamespace: toUserNamespace(userId),
  });
  const answer = await readIconSetAnswer(response);
  return filledText(answer.displayName) ?? displayName;
}

/** What was deleted before a failure stays deleted; `onDeleted` gets its ids before anybody else hears of them. */
export async function deleteSet(
  sheet: IconSetSheet,
  userId: string | null,
  signal: AbortSignal,
  onDeleted?: (ids: readonly string[]) => void,
): Promise<void> {
  const id = getIconSetCollectionId(sheet);
  const deletedIds = new Set<string>();
  try {
    // Else its other sheets would still be made, and paid.
    if (userId) await abandonIconSetGeneration(userId, id);
    const remove = async (sheets: readonly IconSetSheet[]) => {
      for (const one of sheets) {
        signal.throwIfAborted();
        await deleteSheet(one, userId, signal);
        deletedIds.add(one.id);
      }
    };
    const options = { includeReplacedSheets: true, allowOffline: false };
    await remove(await loadIconSetSheets(sheet, userId, signal, options));
    if (userId) await rememberDeletedSet(userId, id);
    // One may have come before the mark.
    const left = await listLocalIconSetSheets(userId, signal);
    await remove(left.filter((one) => getIconSetCollectionId(one) === id));
    forgetGroups(userId, id);
  } finally {
    // All at once: the shown set isn't put together anew for each of them.
    onDeleted?.([...deletedIds]);
    for (const deletedId of deletedIds) dispatchMaterialDeleted(deletedId, 'ai');
    if (deletedIds.size > 0) triggerRecentMaterialsUpdate();
  }
}

async function deleteSheet({ id, localId }: IconSetSheet, userId: string | null, signal: AbortSignal): Promise<void> {
  const bridge = getDesktopBridge();
  const copyId = localId ?? (await bridge?.sync.getMaterialByRemoteId(id))?.id;
  if (bridge && copyId) {
    await bridge.materials.delete(copyId);
    syncInBackground();
    return;
  }
  await deleteSheetInCloud(id, userId, signal);
}

function forgetGroups(userId: string | null, collectionId: string): void {
  try {
    localStorage.removeItem(getIconSetGroupsKey(userId, collectionId));
  } catch {
    // A browser without storage has kept none.
  }
}

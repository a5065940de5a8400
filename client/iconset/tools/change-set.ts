/** Renames and deletes whole sets. Copies on this device are changed without the service. */

import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { nonEmptyText } from '@/lib/utils/records';
import { dispatchMaterialDeleted, triggerRecentMaterialsUpdate } from '../../materials/material-events';
import { syncInBackground } from '../../sync/sync-in-background';
import { deleteSheetInCloud, rememberDeletedSet } from '../deleted-sets';
import { abandonIconSetGeneration } from '../generation-handlers';
import { getIconSetGroupsKey } from '../icon-set-groups';
import { readIconSetAnswer } from '../icon-set-response';
import { listLocalIconSetSheets, loadIconSetSheets } from '../load-sheets';
import { getIconSetCollectionId, type IconSetSheet } from '../sheets';
import type { LoadedSheets } from './icon-names';

/** Resolves to the resulting name, or to null when the set is gone. */
export async function renameSet(
  sheet: IconSetSheet,
  displayName: string,
  { sheets, userId }: LoadedSheets,
  signal: AbortSignal,
): Promise<string | null> {
  const id = getIconSetCollectionId(sheet);
  const bridge = getDesktopBridge();
  const isOfSet = (candidate: IconSetSheet) => getIconSetCollectionId(candidate) === id;
  const local = (await listLocalIconSetSheets(userId, signal)).filter(isOfSet);
  for (const { localId } of local) {
    signal.throwIfAborted();
    if (localId) await bridge?.materials.rename(localId, displayName);
  }
  if (local.length > 0) syncInBackground();
  const inCloudOnly = [sheet, ...sheets].find(
    (candidate) => isOfSet(candidate) && !local.some((copy) => copy.id === candidate.id),
  );
  if (!inCloudOnly) return displayName;
  if (!userId) return null;
  // One request is enough because the service renames all sheets of the set.
  const response = await fetchJsonWithChecksum('/api/materials/rename', {
    method: 'POST',
    body: { materialId: inCloudOnly.id, materialType: 'ai', displayName },
    signal,
    expectedNamespace: toUserNamespace(userId),
  });
  const body = await readIconSetAnswer(response);
  return nonEmptyText(body.displayName) ?? displayName;
}

/** Sheets deleted before a failure stay deleted. `onDeleted` gets the deleted ids before any other listener. */
export async function deleteSet(
  sheet: IconSetSheet,
  userId: string | null,
  signal: AbortSignal,
  onDeleted?: (ids: readonly string[]) => void,
): Promise<void> {
  const id = getIconSetCollectionId(sheet);
  const deletedIds = new Set<string>();
  try {
    // Otherwise its remaining sheets would still be made, and paid for.
    if (userId) await abandonIconSetGeneration(userId, id);
    const remove = async (sheets: readonly IconSetSheet[]) => {
      for (const member of sheets) {
        signal.throwIfAborted();
        await deleteSheet(member, userId, signal);
        deletedIds.add(member.id);
      }
    };
    const options = { includeReplacedSheets: true, allowOffline: false };
    await remove(await loadIconSetSheets(sheet, userId, signal, options));
    if (userId) await rememberDeletedSet(userId, id);
    // A late sheet may have arrived before the set was marked as deleted.
    const left = await listLocalIconSetSheets(userId, signal);
    await remove(left.filter((candidate) => getIconSetCollectionId(candidate) === id));
    deleteGroups(userId, id);
  } finally {
    // Announced together, so that the displayed set isn't rebuilt for each sheet.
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

function deleteGroups(userId: string | null, collectionId: string): void {
  try {
    localStorage.removeItem(getIconSetGroupsKey(userId, collectionId));
  } catch {
    // A browser without storage has no groups.
  }
}

/** Renames, edits and deletes what the workspace shows. Whatever lies on this device is changed without the service. */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { toFileSafeName } from '@/lib/ai/display-names';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import type { IconSetItemEdit } from '@/lib/icon-set/icon-set-spec';
import { describeError } from '@/lib/utils/describe-error';
import { dispatchMaterialDeleted, triggerRecentMaterialsUpdate } from '../../materials/material-events';
import { readIconSetAnswer } from '../answers';
import { abandonIconSetGeneration } from '../generation-handlers';
import { getIconSetGroupsKey } from '../icon-set-groups';
import { listLocalIconSetSheets, loadIconSetSheets } from '../load-sheets';
import { getIconSetCollectionId, type IconSetSheet } from '../sheets';
import { editIconSetCell, syncInBackground } from '../tools/edit-cell';
import { loadIconSetLibrary } from './load-library';
import { changeStored, closeIconSetTab, mapSheets, showSheet, type WorkspaceSession } from './session';

/** What the user is told when a set or one of its sheets is gone. The words are those of the screen's language. */
export interface SetTexts {
  readonly failed: string;
}

export async function renameIconSet(
  session: WorkspaceSession,
  name: string,
  sheet: IconSetSheet,
  texts: SetTexts,
): Promise<void> {
  const { signal } = session.lifetime;
  if (signal.aborted || session.isRenaming) return;
  const wanted = toFileSafeName(name);
  const id = getIconSetCollectionId(sheet);
  session.isRenaming = true;
  try {
    await changeStored(session, async () => {
      const displayName = await renameSheets(session, sheet, wanted, texts);
      signal.throwIfAborted();
      const rename = (one: IconSetSheet) => (getIconSetCollectionId(one) === id ? { ...one, displayName } : one);
      mapSheets(session, rename);
      renameSpec(session, id, displayName);
    });
  } finally {
    session.isRenaming = false;
  }
  triggerRecentMaterialsUpdate();
}

/** Gives the name that counts. */
async function renameSheets(
  session: WorkspaceSession,
  sheet: IconSetSheet,
  displayName: string,
  { failed }: SetTexts,
): Promise<string> {
  const { userId, lifetime, store } = session;
  const { signal } = lifetime;
  const id = getIconSetCollectionId(sheet);
  const isOfSet = (one: IconSetSheet) => getIconSetCollectionId(one) === id;
  const bridge = getDesktopBridge();
  const local = (await listLocalIconSetSheets(userId, signal)).filter(isOfSet);
  for (const { localId } of local) {
    signal.throwIfAborted();
    if (localId) await bridge?.materials.rename(localId, displayName);
  }
  if (local.length > 0) syncInBackground();

  const { sheets, openSet } = store.getState();
  const known = [sheet, ...sheets, ...(openSet?.sheets ?? [])].filter(isOfSet);
  const inCloudOnly = known.find((one) => !local.some((copy) => copy.id === one.id));
  if (!inCloudOnly) return displayName;
  if (!userId) throw new Error(failed);
  // One is enough: the service gives the name to all sheets of the set.
  const response = await fetchJsonWithChecksum('/api/materials/rename', {
    method: 'POST',
    body: { materialId: inCloudOnly.id, materialType: 'ai', displayName },
    signal,
    expectedNamespace: toUserNamespace(userId),
  });
  const answer = await readIconSetAnswer(response);
  return typeof answer.displayName === 'string' && answer.displayName ? answer.displayName : displayName;
}

function renameSpec({ store, sets }: WorkspaceSession, id: string, name: string): void {
  const cached = sets.get(id);
  if (cached) sets.set(id, { ...cached, spec: { ...cached.spec, name } });
  store.setState(({ openSet }) => ({
    openSet: openSet?.id === id ? { ...openSet, spec: { ...openSet.spec, name } } : openSet,
  }));
}

/** Renames or deletes one icon. */
export async function saveIconSetItemEdit(
  session: WorkspaceSession,
  { sourceId, sourceIndex }: IconSetCrop,
  patch: IconSetItemEdit,
  { failed }: SetTexts,
): Promise<void> {
  const { signal } = session.lifetime;
  const sheet = session.store.getState().openSet?.sheets.find(({ id }) => id === sourceId);
  if (!sheet || sourceIndex === undefined || signal.aborted) throw new Error(failed);
  await changeStored(session, async () => {
    const { generationMeta } = await editIconSetCell(sheet, sourceIndex, patch, signal);
    signal.throwIfAborted();
    mapSheets(session, (one) => (one.id === sheet.id ? { ...one, generationMeta } : one));
  });
}

/** What was deleted before a failure stays deleted. */
export async function deleteIconSet(session: WorkspaceSession, sheet: IconSetSheet): Promise<void> {
  const { userId, store, lifetime } = session;
  const { signal } = lifetime;
  if (signal.aborted || session.isDeleting) return;
  session.isDeleting = true;
  const id = getIconSetCollectionId(sheet);
  const deletedIds: string[] = [];
  try {
    // Else its other sheets would still be made, and paid.
    if (userId) abandonIconSetGeneration(userId, id);
    const options = { includeReplacedSheets: true, allowOffline: false };
    for (const one of await loadIconSetSheets(sheet, userId, signal, options)) {
      await changeStored(session, () => deleteSheet(session, one));
      deletedIds.push(one.id);
      signal.throwIfAborted();
    }
    forgetGroups(userId, id);
    const { selected } = store.getState();
    if (selected && getIconSetCollectionId(selected) === id) showSheet(session, null);
    closeIconSetTab(session, id);
  } catch (error) {
    if (!signal.aborted) store.setState({ message: describeError(error) });
  } finally {
    session.isDeleting = false;
    // All at once: the shown set isn't put together anew for each of them.
    for (const deletedId of deletedIds) session.removedIds.add(deletedId);
    store.setState(({ sheets }) => ({ sheets: sheets.filter((one) => !deletedIds.includes(one.id)) }));
    for (const deletedId of deletedIds) dispatchMaterialDeleted(deletedId, 'ai');
  }
  await loadIconSetLibrary(session, { reset: true });
}

async function deleteSheet({ userId, lifetime }: WorkspaceSession, { id, localId }: IconSetSheet): Promise<void> {
  const bridge = getDesktopBridge();
  const copyId = localId ?? (await bridge?.sync.getMaterialByRemoteId(id))?.id;
  if (bridge && copyId) {
    await bridge.materials.delete(copyId);
    syncInBackground();
    return;
  }
  const response = await fetchJsonWithChecksum(`/api/ai/generate?id=${encodeURIComponent(id)}`, {
    method: 'DELETE',
    signal: lifetime.signal,
    expectedNamespace: toUserNamespace(userId),
  });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
}

function forgetGroups(userId: string | null, collectionId: string): void {
  try {
    localStorage.removeItem(getIconSetGroupsKey(userId, collectionId));
  } catch {
    // A browser without storage has kept none.
  }
}

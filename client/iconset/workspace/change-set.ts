/** Renames, edits and deletes sets as the tools do, and updates the workspace to match. */
import { toFileSafeName } from '@/lib/ai/display-names';
import type { IconSetCell } from '@/lib/icon-set/crops';
import type { IconSetItemEdit } from '@/lib/icon-set/icon-set-spec';
import { describeError } from '@/lib/utils/describe-error';
import { triggerRecentMaterialsUpdate } from '../../materials/material-events';
import { getIconSetCollectionId, type IconSetSheet } from '../sheets';
import { deleteSet, renameSet } from '../tools/change-set';
import { editIconSetCell } from '../tools/edit-cell';
import { loadIconSetLibrary } from './load-library';
import { changeStored, closeIconSetTab, mapSheets, showSheet, type WorkspaceSession } from './session';

/** Messages in the screen's language, for a set or sheet that no longer exists. */
export interface SetTexts {
  readonly failed: string;
}

export async function renameIconSet(
  session: WorkspaceSession,
  name: string,
  sheet: IconSetSheet,
  { failed }: SetTexts,
): Promise<void> {
  const { userId, lifetime, store } = session;
  const { signal } = lifetime;
  if (signal.aborted || session.isRenaming) return;
  const wanted = toFileSafeName(name);
  const id = getIconSetCollectionId(sheet);
  session.isRenaming = true;
  try {
    await changeStored(session, async () => {
      const { sheets, openSet } = store.getState();
      const known = [...sheets, ...(openSet?.sheets ?? [])];
      const displayName = await renameSet(sheet, wanted, { sheets: known, userId }, signal);
      signal.throwIfAborted();
      if (displayName === null) throw new Error(failed);
      const rename = (candidate: IconSetSheet) =>
        getIconSetCollectionId(candidate) === id ? { ...candidate, displayName } : candidate;
      mapSheets(session, rename);
      renameSpec(session, id, displayName);
    });
  } finally {
    session.isRenaming = false;
  }
  triggerRecentMaterialsUpdate();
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
  { sourceId, sourceIndex }: IconSetCell,
  patch: IconSetItemEdit,
  { failed }: SetTexts,
): Promise<void> {
  const { userId, lifetime, store } = session;
  const { signal } = lifetime;
  const { sheets = [] } = store.getState().openSet ?? {};
  const sheet = sheets.find(({ id }) => id === sourceId);
  if (!sheet || sourceIndex === undefined || signal.aborted) throw new Error(failed);
  await changeStored(session, async () => {
    const { generationMeta } = await editIconSetCell(sheet, sourceIndex, patch, signal, { sheets, userId });
    signal.throwIfAborted();
    mapSheets(session, (candidate) => (candidate.id === sheet.id ? { ...candidate, generationMeta } : candidate));
  });
}

/** Sheets deleted before a failure stay deleted. */
export async function deleteIconSet(session: WorkspaceSession, sheet: IconSetSheet): Promise<void> {
  const { userId, store, lifetime } = session;
  const { signal } = lifetime;
  if (signal.aborted || session.isDeleting) return;
  session.isDeleting = true;
  store.setState({ message: null });
  const id = getIconSetCollectionId(sheet);
  const removeFromList = (ids: readonly string[]) => {
    for (const deletedId of ids) session.removedIds.add(deletedId);
    store.setState(({ sheets }) => ({ sheets: sheets.filter((candidate) => !ids.includes(candidate.id)) }));
  };
  try {
    await changeStored(session, () => deleteSet(sheet, userId, signal, removeFromList));
    signal.throwIfAborted();
    session.deletedSets.add(id);
    const { selected } = store.getState();
    if (selected && getIconSetCollectionId(selected) === id) showSheet(session, null);
    closeIconSetTab(session, id);
  } catch (error) {
    if (!signal.aborted) store.setState({ message: describeError(error) });
  } finally {
    session.isDeleting = false;
  }
  await loadIconSetLibrary(session, { reset: true });
}

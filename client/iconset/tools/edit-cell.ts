/*
 * Changes the stored edits of single icons. An edit is merged into the sheet's description and
 * checked first; then it goes either to the copy on this device, followed by a background sync, or
 * straight to the service. `sendPendingEdits` covers the time in between: it sends the edits of
 * sheets whose sync job is still listed.
 */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { type IconSetItemEdit, type IconSetItemEdits, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { isRecord } from '@/lib/utils/records';
import { triggerRecentMaterialsUpdate } from '../../materials/material-events';
import { syncInBackground } from '../../sync/sync-in-background';
import { readIconSetAnswer } from '../icon-set-response';
import { type IconSetSheet, isBaseSheet } from '../sheets';
import { assertNameIsFree, type LoadedSheets } from './icon-names';

/** The host lists at most this many jobs at once. */
const MAX_JOBS = 500;

/** Renames, deletes or restores one icon of a set. The sheet's image stays as it is. */
export async function editIconSetCell(
  sheet: IconSetSheet,
  index: number,
  patch: IconSetItemEdit,
  signal: AbortSignal,
  loaded: LoadedSheets,
): Promise<IconSetSheet> {
  const { generationMeta } = sheet;
  const { iconSet } = generationMeta;
  if (!isBaseSheet(sheet) || iconSet.icons[index] === undefined || Object.keys(patch).length === 0) {
    throw new Error('Invalid original cell');
  }
  // Merged per icon: a stored `{3: {name: 'cat'}}` and the patch `{deleted: true}` for 3 give `{3:
  // {name: 'cat', deleted: true}}`.
  const edits = { ...iconSet.edits, [index]: { ...iconSet.edits?.[index], ...patch } };
  const spec = parseIconSetSpec({ ...iconSet, edits });
  if (!spec) throw new Error('Invalid icon name or deletion flag');
  let edited = { ...generationMeta, iconSet: spec };
  // Restoring is checked too, since another icon may have taken the name meanwhile. A mere
  // deletion takes up no name.
  if (patch.name !== undefined || patch.deleted === false) {
    assertNameIsFree({ ...sheet, generationMeta: edited }, index, loaded);
  }
  signal.throwIfAborted();
  const bridge = getDesktopBridge();
  if (bridge && sheet.localId) {
    const stored = await bridge.materials.updateGenerationMeta(sheet.localId, edited);
    // The stored description, when returned, replaces the one merged here.
    if (stored?.generationMeta?.iconSet) {
      edited = { ...stored.generationMeta, iconSet: stored.generationMeta.iconSet };
    }
    syncInBackground();
  } else {
    // Only this patch is sent, not all edits. If the answer has no valid description, the one
    // merged above is returned.
    const { generationMeta: returnedMeta } = await sendEdits(sheet, { [index]: patch }, signal, loaded.userId);
    const kept = isRecord(returnedMeta) ? parseIconSetSpec(returnedMeta.iconSet) : undefined;
    if (kept) edited = { ...edited, iconSet: kept };
  }
  triggerRecentMaterialsUpdate();
  return { ...sheet, generationMeta: edited };
}

/** Sends edits made on this device that are still pending for the next sync. Rejects when the service refuses them. */
export async function sendPendingEdits(
  sheets: readonly IconSetSheet[],
  userId: string | null,
  signal: AbortSignal,
): Promise<void> {
  // Without a bridge there are no jobs, so nothing is sent.
  const jobs = (await getDesktopBridge()?.sync.listJobs('failed', MAX_JOBS)) ?? [];
  const pendingIds = new Set(jobs.flatMap(({ kind, remoteId }) => (kind === 'iconset-items' ? remoteId : [])));
  for (const sheet of sheets) {
    const { edits } = sheet.generationMeta.iconSet;
    // One sheet at a time: the first refusal rejects and leaves later sheets unsent. All edits of
    // the sheet go along, not just the latest.
    if (edits && sheet.localId && pendingIds.has(sheet.localId)) await sendEdits(sheet, edits, signal, userId);
  }
}

async function sendEdits({ id }: IconSetSheet, edits: IconSetItemEdits, signal: AbortSignal, userId: string | null) {
  const response = await fetchJsonWithChecksum('/api/iconset/items', {
    method: 'POST',
    body: { materialId: id, edits },
    signal,
    expectedNamespace: toUserNamespace(userId),
  });
  return readIconSetAnswer(response);
}

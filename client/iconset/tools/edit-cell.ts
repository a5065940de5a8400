import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { type IconSetItemEdit, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { isRecord } from '@/lib/utils/records';
import { triggerRecentMaterialsUpdate } from '../../materials/material-events';
import { readIconSetAnswer } from '../answers';
import { type IconSetSheet, isBaseSheet } from '../sheets';
import { syncInBackground } from '../sync-in-background';
import { assertNameIsFree, type OwnSet } from './icon-names';

/** Renames, deletes or restores one icon of a set. The sheet's picture stays as it is. */
export async function editIconSetCell(
  sheet: IconSetSheet,
  index: number,
  patch: IconSetItemEdit,
  signal: AbortSignal,
  set: OwnSet,
): Promise<IconSetSheet> {
  const { generationMeta } = sheet;
  const { iconSet } = generationMeta;
  if (!isBaseSheet(sheet) || iconSet.icons[index] === undefined || Object.keys(patch).length === 0) {
    throw new Error('Invalid original cell');
  }
  const edits = { ...iconSet.edits, [index]: { ...iconSet.edits?.[index], ...patch } };
  const spec = parseIconSetSpec({ ...iconSet, edits });
  if (!spec) throw new Error('Invalid icon name or deletion flag');
  let edited = { ...generationMeta, iconSet: spec };
  if (patch.name !== undefined || patch.deleted === false) {
    assertNameIsFree({ ...sheet, generationMeta: edited }, index, set);
  }
  signal.throwIfAborted();
  const bridge = getDesktopBridge();
  if (bridge && sheet.localId) {
    const stored = await bridge.materials.updateGenerationMeta(sheet.localId, edited);
    if (stored?.generationMeta?.iconSet) {
      edited = { ...stored.generationMeta, iconSet: stored.generationMeta.iconSet };
    }
    syncInBackground();
  } else {
    const response = await fetchJsonWithChecksum('/api/iconset/items', {
      method: 'POST',
      body: { materialId: sheet.id, edits: { [index]: patch } },
      signal,
      expectedNamespace: toUserNamespace(set.userId),
    });
    const { generationMeta: answered } = await readIconSetAnswer(response);
    const kept = isRecord(answered) ? parseIconSetSpec(answered.iconSet) : undefined;
    if (kept) edited = { ...edited, iconSet: kept };
  }
  triggerRecentMaterialsUpdate();
  return { ...sheet, generationMeta: edited };
}

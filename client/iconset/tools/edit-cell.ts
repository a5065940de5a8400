import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { type IconSetItemEdit, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { isRecord } from '@/lib/utils/records';
import { triggerRecentMaterialsUpdate } from '../../materials/material-events';
import { desktopCloudSyncManager } from '../../sync/cloud-sync-manager';
import { readIconSetAnswer } from '../answers';
import { type IconSetSheet, isBaseSheet } from '../sheets';

/** Beside the work: what is changed here reaches the cloud when it can. */
export function syncInBackground(): void {
  desktopCloudSyncManager
    .startFullSync()
    .catch((error) => console.warn('[IconSet] The change waits for the next sync:', error));
}

/** Renames, deletes or restores one icon. The sheet's picture stays as it is. */
export async function editIconSetCell(
  sheet: IconSetSheet,
  index: number,
  patch: IconSetItemEdit,
  signal: AbortSignal,
): Promise<IconSetSheet> {
  const { generationMeta } = sheet;
  const { iconSet } = generationMeta;
  if (!isBaseSheet(sheet) || iconSet.icons[index] === undefined || Object.keys(patch).length === 0) {
    throw new Error('Invalid original cell');
  }
  const edits = { ...iconSet.edits, [index]: { ...iconSet.edits?.[index], ...patch } };
  const spec = parseIconSetSpec({ ...iconSet, edits });
  if (!spec) throw new Error('Invalid icon name or deletion flag');
  signal.throwIfAborted();
  const bridge = getDesktopBridge();
  let edited = { ...generationMeta, iconSet: spec };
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
    });
    const { generationMeta: answered } = await readIconSetAnswer(response);
    const kept = isRecord(answered) ? parseIconSetSpec(answered.iconSet) : undefined;
    if (kept) edited = { ...edited, iconSet: kept };
  }
  triggerRecentMaterialsUpdate();
  return { ...sheet, generationMeta: edited };
}

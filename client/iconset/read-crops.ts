import { fetchImage } from '@/client/materials/fetch-image';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { IconSetCrop, IconSetCropSheet } from '@/lib/icon-set/crops';
import { iconSetIconFileName } from '@/lib/icon-set/icon-set-spec';
import { splitIconSetSheet } from '@/lib/icon-set/split-sheet';
import { mapConcurrently } from '@/lib/utils/map-concurrently';
import { MAX_WORKERS } from '@/lib/utils/worker-pool';
import type { IconSetWorkspaceMemory } from './workspace-memory';

/**
 * All icons of a set at their places in it, those that were made anew in place of the old ones. `sheets` has the base
 * sheets in their order. The account counts for sheets that only the service has.
 */
export async function readIconSetCrops(
  sheets: readonly IconSetCropSheet[],
  signal: AbortSignal,
  memory?: IconSetWorkspaceMemory,
  expectedNamespace?: StorageNamespace,
): Promise<IconSetCrop[]> {
  const load = createLoader(signal, memory, expectedNamespace);
  const bases = sheets.filter(({ generationMeta }) => !generationMeta.iconSet.replacement);
  const crops: IconSetCrop[] = [];
  const places = new Map<string, number>();
  for (const { sheet, icons } of await mapConcurrently(bases, MAX_WORKERS, load)) {
    const offset = sheet.generationMeta.iconSet.batch?.offset ?? crops.length;
    for (const crop of icons) {
      const index = offset + crop.index;
      places.set(describeCell(sheet.id, crop.index), crops.length);
      const fileName = iconSetIconFileName(crop.name, index);
      crops.push({ ...crop, index, fileName, sourceId: sheet.id, sourceIndex: crop.index });
    }
  }

  const remade = sheets.flatMap((sheet) => {
    const { replacement } = sheet.generationMeta.iconSet;
    const place = replacement && places.get(describeCell(replacement.sourceId, replacement.index));
    return place === undefined ? [] : [{ sheet, place }];
  });
  const loaded = await mapConcurrently(remade, MAX_WORKERS, async ({ sheet, place }) => ({
    place,
    icon: (await load(sheet)).icons[0],
  }));
  for (const { place, icon } of loaded) {
    const replaced = crops[place];
    if (icon && replaced) crops[place] = { ...replaced, ...pickPicture(icon) };
  }
  signal.throwIfAborted();
  return crops;
}

function createLoader(signal: AbortSignal, memory?: IconSetWorkspaceMemory, expectedNamespace?: StorageNamespace) {
  return async (sheet: IconSetCropSheet) => {
    const key = getCropCacheKey(sheet);
    const known = memory?.crops.get(key);
    if (known) return { sheet, icons: known };
    const response = await fetchImage(sheet.url, expectedNamespace, signal);
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const icons = await splitIconSetSheet(await response.blob(), sheet.generationMeta.iconSet, signal);
    signal.throwIfAborted();
    memory?.crops.set(key, icons, estimateBytes(icons));
    return { sheet, icons };
  };
}

const describeCell = (sheetId: string, index: number) => `${sheetId}:${index}`;

/** What is absent counts too: an animated icon can become a still one. */
const pickPicture = ({ png, size, svg, nativeSvg, animation }: IconSetCrop) => ({
  png,
  size,
  svg,
  nativeSvg,
  animation,
});

/** Edits and the set's name change nothing in the pictures. */
function getCropCacheKey({ url, generationMeta }: IconSetCropSheet): string {
  const { icons, appearance, outputFormat, animation } = generationMeta.iconSet;
  return JSON.stringify([url, icons, appearance, outputFormat, animation]);
}

function estimateBytes(crops: readonly IconSetCrop[]): number {
  return crops.reduce((sum, { png, svg = '', animation }) => {
    const pictures = animation ? [png, animation.preview, ...animation.frames.map((frame) => frame.png)] : [png];
    return sum + 2 * svg.length + pictures.reduce((bytes, { size }) => bytes + size, 0);
  }, 0);
}

import { fetchImage } from '@/client/materials/fetch-image';
import type { StorageNamespace } from '@/desktop/shared/status';
import {
  describeIcon,
  type IconSetCell,
  type IconSetCrop,
  type IconSetCropSheet,
  type UnreadIcon,
} from '@/lib/icon-set/crops';
import { iconSetIconFileName } from '@/lib/icon-set/icon-set-spec';
import { splitIconSetSheet } from '@/lib/icon-set/split-sheet';
import { describeError } from '@/lib/utils/describe-error';
import { mapConcurrently } from '@/lib/utils/map-concurrently';
import { MAX_WORKERS } from '@/lib/utils/worker-pool';
import type { IconSetWorkspaceMemory } from './workspace-memory';

/**
 * All icons of a set at their places in it, those that were made anew in place of the old ones. `sheets` has the base
 * sheets in their order. The account counts for sheets that only the service has. `onUnread` gets the icons whose
 * pictures can't be had; without it, the first of them fails the whole.
 */
export async function readIconSetCrops(
  sheets: readonly IconSetCropSheet[],
  signal: AbortSignal,
  memory?: IconSetWorkspaceMemory,
  expectedNamespace?: StorageNamespace,
  onUnread?: (icons: readonly UnreadIcon[]) => void,
): Promise<IconSetCrop[]> {
  const load = createLoader(signal, memory, expectedNamespace);
  const read = async (sheet: IconSetCropSheet): Promise<ReadSheet> => {
    try {
      return { sheet, icons: await load(sheet) };
    } catch (failure) {
      signal.throwIfAborted();
      if (!onUnread) throw failure;
      return { sheet, icons: null, failure };
    }
  };
  const isBase = ({ generationMeta }: IconSetCropSheet) => !generationMeta.iconSet.replacement;
  const cells = placeCells(await mapConcurrently(sheets.filter(isBase), MAX_WORKERS, read));
  const places = new Map(cells.map((cell) => [describeCell(cell.sourceId, cell.sourceIndex), cell]));
  const remade = sheets.flatMap((sheet) => {
    const { replacement } = sheet.generationMeta.iconSet;
    const cell = replacement && places.get(describeCell(replacement.sourceId, replacement.index));
    return cell ? [{ sheet, cell }] : [];
  });
  await mapConcurrently(remade, MAX_WORKERS, async ({ sheet, cell }) => {
    const { icons, failure } = await read(sheet);
    cell.failure = failure;
    if (icons?.[0]) cell.crop = { ...icons[0], ...pickCell(cell) };
  });
  signal.throwIfAborted();
  const readable = new Set(cells.flatMap(({ crop, sourceId }) => (crop ? sourceId : [])));
  onUnread?.(cells.flatMap((cell) => describeUnread(cell, !readable.has(cell.sourceId)) ?? []));
  return cells.flatMap(({ crop }) => crop ?? []);
}

interface ReadSheet {
  readonly sheet: IconSetCropSheet;
  readonly icons: readonly IconSetCrop[] | null;
  readonly failure?: unknown;
}

interface Cell extends IconSetCell {
  readonly monochrome: boolean;
  readonly sourceId: string;
  readonly sourceIndex: number;
  crop: IconSetCrop | undefined;
  /** Of its newest picture. */
  failure: unknown;
}

function placeCells(bases: readonly ReadSheet[]): Cell[] {
  const cells: Cell[] = [];
  for (const { sheet, icons, failure } of bases) {
    const { iconSet } = sheet.generationMeta;
    const offset = iconSet.batch?.offset ?? cells.length;
    const own = icons ?? iconSet.icons.map((_, index) => describeIcon(iconSet, index));
    for (const { index: sourceIndex, name, monochrome } of own) {
      const index = offset + sourceIndex;
      const place = { index, name, fileName: iconSetIconFileName(name, index), sourceId: sheet.id, sourceIndex };
      const crop = icons?.[sourceIndex];
      cells.push({ ...place, monochrome, crop: crop && { ...crop, ...place }, failure });
    }
  }
  return cells;
}

/** What stays when an icon is drawn anew. */
const pickCell = ({ index, name, fileName, monochrome, sourceId, sourceIndex }: Cell) => ({
  index,
  name,
  fileName,
  monochrome,
  sourceId,
  sourceIndex,
});

function describeUnread(cell: Cell, isWholeSheet: boolean): UnreadIcon | undefined {
  const { crop, failure } = cell;
  if (failure === undefined) return undefined;
  const { monochrome: _, ...place } = pickCell(cell);
  const canReload = failure instanceof NotLoaded;
  return { ...place, reason: describeError(failure), canReload, hasOlderPicture: crop !== undefined, isWholeSheet };
}

class NotLoaded extends Error {}

function createLoader(signal: AbortSignal, memory?: IconSetWorkspaceMemory, expectedNamespace?: StorageNamespace) {
  const loadImage = async (url: string): Promise<Blob> => {
    try {
      const response = await fetchImage(url, expectedNamespace, signal);
      if (!response.ok) throw new Error(`HTTP ${response.status}`);
      return await response.blob();
    } catch (cause) {
      signal.throwIfAborted();
      throw new NotLoaded(describeError(cause), { cause });
    }
  };
  return async (sheet: IconSetCropSheet): Promise<readonly IconSetCrop[]> => {
    const key = getCropCacheKey(sheet);
    const known = memory?.crops.get(key);
    if (known) return known;
    const icons = await splitIconSetSheet(await loadImage(sheet.url), sheet.generationMeta.iconSet, signal);
    signal.throwIfAborted();
    memory?.crops.set(key, icons, estimateBytes(icons));
    return icons;
  };
}

const describeCell = (sheetId: string, index: number) => `${sheetId}:${index}`;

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

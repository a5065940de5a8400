/*
 * Turns the sheets of an icon set into crops, loading and splitting several sheets at once. Cells
 * are laid out first, each with a list of its images. Loading then writes its results into those
 * same image objects, and `describePart` derives both the interim and the final state from them.
 * An icon's crop comes from the last of its images that could be read, so a regenerated icon that
 * fails falls back to an older image. Split results are kept in the workspace memory if there is
 * one.
 */
import { fetchImage } from '@/client/materials/fetch-image';
import type { StorageNamespace } from '@/desktop/shared/status';
import {
  describeIcon,
  type IconSetCell,
  type IconSetCrop,
  type IconSetCropSheet,
  type UnreadableIcon,
} from '@/lib/icon-set/crops';
import { iconSetIconFileName } from '@/lib/icon-set/icon-set-spec';
import { splitIconSetSheet } from '@/lib/icon-set/split-sheet';
import { describeError } from '@/lib/utils/describe-error';
import { mapConcurrently } from '@/lib/utils/map-concurrently';
import { MAX_WORKERS } from '@/lib/utils/worker-pool';
import type { IconSetWorkspaceMemory } from './workspace-memory';

export interface ReadingOptions {
  readonly memory?: IconSetWorkspaceMemory;
  /** The account to load from, for sheets that only the service has. */
  readonly expectedNamespace?: StorageNamespace;
  /** Called with the icons whose images can't be read. Without it, the first such icon rejects the call. */
  readonly onUnreadable?: (icons: readonly UnreadableIcon[]) => void;
  /** Called with the icons read so far when reading takes long, and again after each further sheet. */
  readonly onPart?: (part: SetPart) => unknown;
}

/**
 * An icon can be in both `icons` and `unreadable`: its newest image failed, but an older one is
 * shown. A pending icon is in neither list, even if one of its images has a crop.
 */
export interface SetPart {
  readonly icons: readonly IconSetCrop[];
  readonly unreadable: readonly UnreadableIcon[];
  /** Icons whose newest images are still being read. */
  readonly pending: readonly IconSetCell[];
}

const PROGRESS_DELAY_MS = 1000;

/** Reads all icons of a set, with regenerated ones in place of the old. `sheets` must have the base sheets in order. */
export async function readIconSetCrops(
  sheets: readonly IconSetCropSheet[],
  signal: AbortSignal,
  { memory, expectedNamespace, onUnreadable, onPart }: ReadingOptions = {},
): Promise<readonly IconSetCrop[]> {
  const load = createLoader(signal, memory, expectedNamespace);
  const cells = placeCells(sheets);
  let isSlow = false;
  // Does nothing in the first second: a set read in 900 ms never reaches `onPart`.
  const showPart = () => isSlow && !signal.aborted && onPart?.(describePart(cells));
  const progressTimer = setTimeout(() => {
    isSlow = true;
    showPart();
  }, PROGRESS_DELAY_MS);
  // Loads each sheet once for all its icons. The groups hold the same objects as the cells, so
  // what `read` sets on them is what `describePart` sees.
  const imagesBySheet = Map.groupBy(
    cells.flatMap((cell) => cell.images),
    ({ sheet }) => sheet,
  );
  const read = async ([sheet, own]: readonly [IconSetCropSheet, readonly CellImage[]]) => {
    try {
      const icons = await load(sheet);
      for (const image of own) image.crop = icons[image.index];
    } catch (failure) {
      // An abort must reject the call, not mark the icons as unreadable.
      signal.throwIfAborted();
      if (!onUnreadable) throw failure;
      for (const image of own) image.failure = failure;
    }
    // Set after a failure too, or the icons would stay pending.
    for (const image of own) image.isRead = true;
    showPart();
  };
  await mapConcurrently([...imagesBySheet], MAX_WORKERS, read).finally(() => clearTimeout(progressTimer));
  signal.throwIfAborted();
  const { icons, unreadable } = describePart(cells);
  onUnreadable?.(unreadable);
  return icons;
}

interface CellImage {
  readonly sheet: IconSetCropSheet;
  /** The place in the sheet. */
  readonly index: number;
  isRead: boolean;
  crop?: IconSetCrop;
  failure?: unknown;
}

interface Cell {
  readonly place: IconSetCell & Pick<IconSetCrop, 'monochrome'>;
  /** The original image, followed by regenerated ones. */
  readonly images: CellImage[];
}

function placeCells(sheets: readonly IconSetCropSheet[]): Cell[] {
  const cells: Cell[] = [];
  const known = new Map<string, Cell>();
  for (const sheet of sheets) {
    const { iconSet } = sheet.generationMeta;
    // Replacements wait for the second loop, which needs the cells of all base sheets in `known`.
    if (iconSet.replacement) continue;
    // Without a batch, a sheet continues after the cells placed so far. With offset 16, the icon
    // at 3 in its sheet gets place 19.
    const offset = iconSet.batch?.offset ?? cells.length;
    for (const sourceIndex of iconSet.icons.keys()) {
      const { name, monochrome } = describeIcon(iconSet, sourceIndex);
      const index = offset + sourceIndex;
      const fileName = iconSetIconFileName(name, index);
      const place = { index, name, fileName, monochrome, sourceId: sheet.id, sourceIndex };
      const cell = { place, images: [{ sheet, index: sourceIndex, isRead: false }] };
      cells.push(cell);
      known.set(describeCell(sheet.id, sourceIndex), cell);
    }
  }
  for (const sheet of sheets) {
    const { replacement } = sheet.generationMeta.iconSet;
    // A replacement for an unknown cell adds no image, so its sheet isn't loaded either.
    const cell = replacement && known.get(describeCell(replacement.sourceId, replacement.index));
    // Pushed in the order of `sheets`, which decides which image counts as the newest.
    cell?.images.push({ sheet, index: 0, isRead: false });
  }
  return cells;
}

function describePart(cells: readonly Cell[]): SetPart {
  const isRead = ({ images }: Cell) => images.every((image) => image.isRead);
  const findCrop = ({ images }: Cell) => images.findLast(({ crop }) => crop)?.crop;
  // Base sheets with at least one icon to show, be it a regenerated one.
  const readable = new Set(cells.flatMap((cell) => (findCrop(cell) ? cell.place.sourceId : [])));
  const read = cells.filter(isRead);
  return {
    icons: read.flatMap((cell) => {
      const crop = findCrop(cell);
      // The place is spread last, so that a regenerated icon keeps its cell's name and index.
      return crop ? { ...crop, ...cell.place } : [];
    }),
    unreadable: read.flatMap((cell) => {
      const failure = cell.images.at(-1)?.failure;
      if (failure === undefined) return [];
      const { monochrome: _, ...place } = cell.place;
      return {
        ...place,
        reason: describeError(failure),
        canReload: failure instanceof NotLoaded,
        hasOlderImage: findCrop(cell) !== undefined,
        isWholeSheet: !readable.has(place.sourceId),
      };
    }),
    pending: cells.filter((cell) => !isRead(cell)).map(({ place }) => place),
  };
}

/**
 * Tells a failed download from an image that loaded but couldn't be split; only the former gives
 * `canReload`.
 */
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
    const cached = memory?.crops.get(key);
    if (cached instanceof Error) throw cached;
    if (cached) return cached;
    const image = await loadImage(sheet.url);
    // Only splitting failures are cached. A failed download has already thrown above, so the next
    // read tries it again. An abort isn't cached because it says nothing about the image.
    const icons = await splitIconSetSheet(image, sheet.generationMeta.iconSet, signal).catch((failure: unknown) => {
      // Also caches failures: a too complex SVG takes seconds to fail, and all sheets are reread with each new one.
      if (failure instanceof Error && failure !== signal.reason) memory?.crops.set(key, failure, 0);
      throw failure;
    });
    signal.throwIfAborted();
    memory?.crops.set(key, icons, estimateBytes(icons));
    return icons;
  };
}

const describeCell = (sheetId: string, index: number) => `${sheetId}:${index}`;

/** Leaves out the edits and the set's name, which don't change the images. */
function getCropCacheKey({ url, generationMeta }: IconSetCropSheet): string {
  const { icons, appearance, outputFormat, animation } = generationMeta.iconSet;
  return JSON.stringify([url, icons, appearance, outputFormat, animation]);
}

function estimateBytes(crops: readonly IconSetCrop[]): number {
  // Strings are counted at two bytes per UTF-16 unit: a 5000-byte PNG with an SVG of 1000
  // characters gives 7000.
  return crops.reduce((sum, { png, svg = '', animation }) => {
    const images = animation ? [png, animation.preview, ...animation.frames.map((frame) => frame.png)] : [png];
    return sum + 2 * svg.length + images.reduce((bytes, { size }) => bytes + size, 0);
  }, 0);
}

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

export interface ReadingOptions {
  readonly memory?: IconSetWorkspaceMemory;
  /** The account to load from, for sheets that only the service has. */
  readonly expectedNamespace?: StorageNamespace;
  /** Called with the icons whose pictures can't be read. Without it, the first such icon rejects the call. */
  readonly onUnread?: (icons: readonly UnreadIcon[]) => void;
  /** Called with the icons read so far when reading takes long, and again after each further sheet. */
  readonly onPart?: (part: SetPart) => unknown;
}

export interface SetPart {
  readonly icons: readonly IconSetCrop[];
  readonly unread: readonly UnreadIcon[];
  /** Icons whose newest pictures are still being read. */
  readonly awaited: readonly IconSetCell[];
}

const PATIENCE_MS = 1000;

/** Reads all icons of a set, with regenerated ones in place of the old. `sheets` must have the base sheets in order. */
export async function readIconSetCrops(
  sheets: readonly IconSetCropSheet[],
  signal: AbortSignal,
  { memory, expectedNamespace, onUnread, onPart }: ReadingOptions = {},
): Promise<readonly IconSetCrop[]> {
  const load = createLoader(signal, memory, expectedNamespace);
  const cells = placeCells(sheets);
  let isLate = false;
  const showPart = () => isLate && !signal.aborted && onPart?.(describePart(cells));
  const patience = setTimeout(() => {
    isLate = true;
    showPart();
  }, PATIENCE_MS);
  const pictures = Map.groupBy(
    cells.flatMap((cell) => cell.pictures),
    ({ sheet }) => sheet,
  );
  const read = async ([sheet, own]: readonly [IconSetCropSheet, readonly Picture[]]) => {
    try {
      const icons = await load(sheet);
      for (const picture of own) picture.crop = icons[picture.index];
    } catch (failure) {
      signal.throwIfAborted();
      if (!onUnread) throw failure;
      for (const picture of own) picture.failure = failure;
    }
    for (const picture of own) picture.isRead = true;
    showPart();
  };
  await mapConcurrently([...pictures], MAX_WORKERS, read).finally(() => clearTimeout(patience));
  signal.throwIfAborted();
  const { icons, unread } = describePart(cells);
  onUnread?.(unread);
  return icons;
}

interface Picture {
  readonly sheet: IconSetCropSheet;
  /** The place in the sheet. */
  readonly index: number;
  isRead: boolean;
  crop?: IconSetCrop;
  failure?: unknown;
}

interface Cell {
  readonly place: IconSetCell & Pick<IconSetCrop, 'monochrome'>;
  /** The original picture, followed by regenerated ones. */
  readonly pictures: Picture[];
}

function placeCells(sheets: readonly IconSetCropSheet[]): Cell[] {
  const cells: Cell[] = [];
  const known = new Map<string, Cell>();
  for (const sheet of sheets) {
    const { iconSet } = sheet.generationMeta;
    if (iconSet.replacement) continue;
    const offset = iconSet.batch?.offset ?? cells.length;
    for (const sourceIndex of iconSet.icons.keys()) {
      const { name, monochrome } = describeIcon(iconSet, sourceIndex);
      const index = offset + sourceIndex;
      const fileName = iconSetIconFileName(name, index);
      const place = { index, name, fileName, monochrome, sourceId: sheet.id, sourceIndex };
      const cell = { place, pictures: [{ sheet, index: sourceIndex, isRead: false }] };
      cells.push(cell);
      known.set(describeCell(sheet.id, sourceIndex), cell);
    }
  }
  for (const sheet of sheets) {
    const { replacement } = sheet.generationMeta.iconSet;
    const cell = replacement && known.get(describeCell(replacement.sourceId, replacement.index));
    cell?.pictures.push({ sheet, index: 0, isRead: false });
  }
  return cells;
}

function describePart(cells: readonly Cell[]): SetPart {
  const isRead = ({ pictures }: Cell) => pictures.every((picture) => picture.isRead);
  const findCrop = ({ pictures }: Cell) => pictures.findLast(({ crop }) => crop)?.crop;
  const readable = new Set(cells.flatMap((cell) => (findCrop(cell) ? cell.place.sourceId : [])));
  const read = cells.filter(isRead);
  return {
    icons: read.flatMap((cell) => {
      const crop = findCrop(cell);
      return crop ? { ...crop, ...cell.place } : [];
    }),
    unread: read.flatMap((cell) => {
      const failure = cell.pictures.at(-1)?.failure;
      if (failure === undefined) return [];
      const { monochrome: _, ...place } = cell.place;
      return {
        ...place,
        reason: describeError(failure),
        canReload: failure instanceof NotLoaded,
        hasOlderPicture: findCrop(cell) !== undefined,
        isWholeSheet: !readable.has(place.sourceId),
      };
    }),
    awaited: cells.filter((cell) => !isRead(cell)).map(({ place }) => place),
  };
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
    if (known instanceof Error) throw known;
    if (known) return known;
    const image = await loadImage(sheet.url);
    const icons = await splitIconSetSheet(image, sheet.generationMeta.iconSet, signal).catch((failure: unknown) => {
      // Also caches failures: an endless SVG takes seconds to fail, and all sheets are reread with each new one.
      if (failure instanceof Error && failure !== signal.reason) memory?.crops.set(key, failure, 0);
      throw failure;
    });
    signal.throwIfAborted();
    memory?.crops.set(key, icons, estimateBytes(icons));
    return icons;
  };
}

const describeCell = (sheetId: string, index: number) => `${sheetId}:${index}`;

/** Leaves out the edits and the set's name, which don't change the pictures. */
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

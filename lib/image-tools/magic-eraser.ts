// Makes parts of an image transparent: an area of one colour, a rectangle, or the inside of a drawn line. Only the
// alpha changes, so that erased pixels keep their colour.
import type { PixelImage, Size } from '@/lib/generator/raster/recipes';
import { softenEdges } from './feathering';

export interface Point {
  readonly x: number;
  readonly y: number;
}

export type EraserOperation =
  | {
      readonly type: 'floodFill';
      readonly startX: number;
      readonly startY: number;
      /** The accepted difference per colour channel on average, 0 to 255. */
      readonly tolerance: number;
      /** In whole pixels, as in the other operations. */
      readonly featherRadius?: number;
    }
  | {
      readonly type: 'rectangle';
      readonly x1: number;
      readonly y1: number;
      readonly x2: number;
      readonly y2: number;
      readonly featherRadius?: number;
    }
  | { readonly type: 'lasso'; readonly points: readonly Point[]; readonly featherRadius?: number };

/** A byte for each pixel, 1 where it was erased. */
export type ErasedMask = Uint8Array;

/** Erases the connected area whose colours are close to that of the start pixel. */
export function floodFillErase(
  image: PixelImage,
  startX: number,
  startY: number,
  tolerance: number,
  featherRadius = 0,
): PixelImage {
  return eraseInCopy(image, { type: 'floodFill', startX, startY, tolerance, featherRadius });
}

/** Takes two opposite corners, in any order. */
export function rectangleErase(
  image: PixelImage,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  featherRadius = 2,
): PixelImage {
  return eraseInCopy(image, { type: 'rectangle', x1, y1, x2, y2, featherRadius });
}

/** Erases the inside of a polygon, which may cross itself. */
export function lassoErase(image: PixelImage, points: readonly Point[], featherRadius = 2): PixelImage {
  return eraseInCopy(image, { type: 'lasso', points, featherRadius });
}

/** Fades out the remaining pixels towards the erased area. */
export function featherErasedEdges(image: PixelImage, erased: ErasedMask, radius: number): PixelImage {
  const copy = copyImage(image);
  softenEdges(copy, erased, radius);
  return copy;
}

export function imageDataDiffers(a: PixelImage, b: PixelImage): boolean {
  return bytesDiffer(a.data, b.data);
}

export function bytesDiffer(a: Uint8ClampedArray, b: Uint8ClampedArray): boolean {
  if (a.length !== b.length) return true;
  const [wordsOfA, wordsOfB] = [toWords(a), toWords(b)];
  for (let index = 0; index < wordsOfA.length; index++) {
    if (wordsOfA[index] !== wordsOfB[index]) return true;
  }
  return false;
}

/** Modifies the image itself. Returns whether there may be a change to show, which is always true for a rectangle. */
export function eraseInPlace(image: PixelImage, operation: EraserOperation): boolean {
  const { type, featherRadius = type === 'floodFill' ? 0 : 2 } = operation;
  if (type === 'lasso' && operation.points.length < 3) return false;
  const erased = new Uint8Array(image.width * image.height);
  if (type === 'floodFill') markSimilarColors(image, operation, erased);
  else if (type === 'rectangle') markRectangle(image, operation, erased);
  else markPolygon(image, operation.points, erased);

  const hasCleared = clearMarked(image, erased);
  const hasSoftened = softenEdges(image, erased, featherRadius);
  return hasCleared || hasSoftened || type === 'rectangle';
}

function eraseInCopy(image: PixelImage, operation: EraserOperation): PixelImage {
  const copy = copyImage(image);
  eraseInPlace(copy, operation);
  return copy;
}

const copyImage = ({ data, width, height }: PixelImage): PixelImage => ({ data: data.slice(), width, height });

/** One number for each pixel. */
const toWords = ({ buffer, byteOffset, length }: Uint8ClampedArray) => new Uint32Array(buffer, byteOffset, length >> 2);

function clearMarked({ data }: PixelImage, erased: ErasedMask): boolean {
  let hasChanged = false;
  for (let index = 0; index < erased.length; index++) {
    const alpha = 4 * index + 3;
    if (!erased[index] || !data[alpha]) continue;
    data[alpha] = 0;
    hasChanged = true;
  }
  return hasChanged;
}

/** Marks one horizontal run of pixels at a time, and queues the matching runs directly above and below it. */
function markSimilarColors(
  { data, width, height }: PixelImage,
  { startX, startY, tolerance }: Extract<EraserOperation, { type: 'floodFill' }>,
  erased: ErasedMask,
): void {
  if (!(startX >= 0 && startX < width && startY >= 0 && startY < height)) return;
  const start = startY * width + startX;
  const [red = 0, green = 0, blue = 0] = data.subarray(4 * start);
  const limit = 3 * tolerance;
  const isWanted = (pixel: number) => {
    if (erased[pixel]) return false;
    const offset = 4 * pixel;
    const [r, g, b] = [data[offset] ?? 0, data[offset + 1] ?? 0, data[offset + 2] ?? 0];
    return Math.abs(r - red) + Math.abs(g - green) + Math.abs(b - blue) <= limit;
  };

  const pending = [start];
  for (let pixel = pending.pop(); pixel !== undefined; pixel = pending.pop()) {
    if (!isWanted(pixel)) continue;
    const row = pixel - (pixel % width);
    let from = pixel;
    while (from > row && isWanted(from - 1)) from--;
    let to = pixel + 1;
    while (to < row + width && isWanted(to)) to++;
    erased.fill(1, from, to);
    for (const neighbours of [from - width, from + width]) {
      if (neighbours < 0 || neighbours >= erased.length) continue;
      let wasWanted = false;
      for (let next = neighbours; next < neighbours + to - from; next++) {
        const wanted = isWanted(next);
        if (wanted && !wasWanted) pending.push(next);
        wasWanted = wanted;
      }
    }
  }
}

function markRectangle(
  { width, height }: Size,
  { x1, y1, x2, y2 }: Extract<EraserOperation, { type: 'rectangle' }>,
  erased: ErasedMask,
): void {
  const left = Math.max(0, Math.floor(Math.min(x1, x2)));
  const right = Math.min(width - 1, Math.floor(Math.max(x1, x2)));
  const bottom = Math.min(height - 1, Math.floor(Math.max(y1, y2)));
  for (let y = Math.max(0, Math.floor(Math.min(y1, y2))); y <= bottom && left <= right; y++) {
    erased.fill(1, y * width + left, y * width + right + 1);
  }
}

/** A pixel is inside when an odd number of edges is to the right of its top left corner. */
function markPolygon({ width, height }: Size, points: readonly Point[], erased: ErasedMask): void {
  const rows = points.map(({ y }) => y);
  const bottom = Math.min(height - 1, Math.ceil(rows.reduce((a, b) => Math.max(a, b))));
  for (let y = Math.max(0, Math.floor(rows.reduce((a, b) => Math.min(a, b)))); y <= bottom; y++) {
    const crossings = findCrossings(points, y);
    for (let pair = 0; pair < crossings.length; pair += 2) {
      const from = Math.max(0, Math.ceil(crossings[pair] ?? 0));
      const to = Math.min(width, Math.ceil(crossings[pair + 1] ?? 0));
      if (from < to) erased.fill(1, y * width + from, y * width + to);
    }
  }
}

/** Returns the positions at which the polygon's edges cross a row, from left to right. Their number is always even. */
function findCrossings(points: readonly Point[], y: number): number[] {
  const crossings: number[] = [];
  let last = points.at(-1);
  for (const point of points) {
    if (last && point.y > y !== last.y > y) {
      crossings.push(((last.x - point.x) * (y - point.y)) / (last.y - point.y) + point.x);
    }
    last = point;
  }
  return crossings.sort((a, b) => a - b);
}

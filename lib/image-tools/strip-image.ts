/**
 * Images that are edited in steps, in strips of a few rows. Versions of an image share the strips in which they are equal:
 * a large picture with a speck removed costs little more than the speck.
 */
import type { PixelImage, Size } from '@/lib/generator/raster/recipes';
import { makeRoom } from '@/lib/utils/make-room';
import { bytesDiffer } from './magic-eraser';

type Strip = Uint8ClampedArray<ArrayBuffer>;

export interface StripImage extends Size {
  /** RGBA, `STRIP_ROWS` rows each; the last one may have fewer. Never written to. */
  readonly strips: readonly Strip[];
}

export interface Square {
  readonly x: number;
  readonly y: number;
  readonly size: number;
}

export const STRIP_ROWS = 64;

/** Reads an image from top to bottom, strip by strip. */
export async function createStripImage(
  { width, height }: Size,
  readRows: (from: number, to: number) => Strip | Promise<Strip>,
): Promise<StripImage> {
  const strips: Strip[] = [];
  for (let row = 0; row < height; row += STRIP_ROWS) {
    strips.push(await readRows(row, Math.min(height, row + STRIP_ROWS)));
  }
  return { width, height, strips };
}

/** A copy of some strips, as one piece. */
export async function joinStrips(image: StripImage, first = 0, end = image.strips.length): Promise<PixelImage> {
  const strips = image.strips.slice(first, end);
  const data = new Uint8ClampedArray(strips.reduce((length, strip) => length + strip.length, 0));
  let start = 0;
  for (const strip of strips) {
    await makeRoom();
    data.set(strip, start);
    start += strip.length;
  }
  return { width: image.width, height: data.length / 4 / image.width, data };
}

/** The image with other strips from `first` on, given as one piece. What is equal stays shared. */
export async function replaceStrips(image: StripImage, first: number, { data }: PixelImage): Promise<StripImage> {
  const strips = [...image.strips];
  let start = 0;
  for (const [index, old] of image.strips.entries()) {
    if (index < first || start >= data.length) continue;
    await makeRoom();
    const pixels = data.subarray(start, start + old.length);
    if (bytesDiffer(old, pixels)) strips[index] = pixels.slice();
    start += old.length;
  }
  return { ...image, strips };
}

/** Positions count down to whole pixels. What lies outside the image is clear. */
export function cutSquare(image: StripImage, { x, y, size }: Square): StripImage {
  const [left, top, side] = [Math.trunc(x), Math.trunc(y), Math.trunc(size)];
  const from = Math.max(0, left);
  const to = Math.min(image.width, left + side);
  const strips: Strip[] = [];
  for (let first = 0; first < side; first += STRIP_ROWS) {
    const rows = Math.min(STRIP_ROWS, side - first);
    const strip = new Uint8ClampedArray(4 * side * rows);
    for (let row = 0; row < rows && from < to; row++) {
      const pixels = findRow(image, top + first + row)?.subarray(4 * from, 4 * to);
      if (pixels) strip.set(pixels, 4 * (row * side + from - left));
    }
    strips.push(strip);
  }
  return { width: side, height: side, strips };
}

function findRow({ width, height, strips }: StripImage, row: number): Uint8ClampedArray | undefined {
  if (row < 0 || row >= height) return undefined;
  const start = 4 * width * (row % STRIP_ROWS);
  return strips[Math.floor(row / STRIP_ROWS)]?.subarray(start, start + 4 * width);
}

/** The memory that the images take together, without what `others` hold anyway. */
export function measureStrips(images: Iterable<StripImage>, others: readonly StripImage[] = []): number {
  const counted = new Set(others.flatMap(({ strips }) => strips));
  let bytes = 0;
  for (const { strips } of images) {
    for (const strip of strips) {
      if (!counted.has(strip)) bytes += strip.length;
      counted.add(strip);
    }
  }
  return bytes;
}

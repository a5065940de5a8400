/**
 * Divides images that are edited step by step into strips of a few rows. Versions of an image share equal strips, so
 * that removing a speck from a large image takes little more memory.
 */
import type { PixelImage, Size } from '@/lib/generator/raster/recipes';
import { yieldToEventLoop } from '@/lib/utils/yield-to-event-loop';
import { bytesDiffer } from './magic-eraser';
import { cacheSample } from './strip-sample';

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
    const strip = await readRows(row, Math.min(height, row + STRIP_ROWS));
    cacheSample(strip, width);
    strips.push(strip);
  }
  return { width, height, strips };
}

/** Copies the strips from `first` to before `end` into a single image. */
export async function joinStrips(image: StripImage, first = 0, end = image.strips.length): Promise<PixelImage> {
  const strips = image.strips.slice(first, end);
  const data = new Uint8ClampedArray(strips.reduce((length, strip) => length + strip.length, 0));
  let start = 0;
  for (const strip of strips) {
    await yieldToEventLoop();
    data.set(strip, start);
    start += strip.length;
  }
  return { width: image.width, height: data.length / 4 / image.width, data };
}

/** Returns the image with new rows from strip `first` on. Strips that haven't changed stay shared. */
export async function replaceStrips(image: StripImage, first: number, { data }: PixelImage): Promise<StripImage> {
  const strips = [...image.strips];
  let start = 0;
  for (const [index, old] of image.strips.entries()) {
    if (index < first || start >= data.length) continue;
    await yieldToEventLoop();
    const pixels = data.subarray(start, start + old.length);
    if (bytesDiffer(old, pixels)) {
      const strip = pixels.slice();
      cacheSample(strip, image.width);
      strips[index] = strip;
    }
    start += old.length;
  }
  return { ...image, strips };
}

/** Truncates position and size to whole pixels. Areas outside the image are transparent. */
export function cutSquare(image: StripImage, { x, y, size }: Square): Promise<StripImage> {
  const [left, top, side] = [Math.trunc(x), Math.trunc(y), Math.trunc(size)];
  const from = Math.max(0, left);
  const to = Math.min(image.width, left + side);
  return createStripImage({ width: side, height: side }, async (first, end) => {
    await yieldToEventLoop();
    const strip = new Uint8ClampedArray(4 * side * (end - first));
    for (let row = first; row < end && from < to; row++) {
      const pixels = findRow(image, top + row)?.subarray(4 * from, 4 * to);
      if (pixels) strip.set(pixels, 4 * ((row - first) * side + from - left));
    }
    return strip;
  });
}

function findRow({ width, height, strips }: StripImage, row: number): Uint8ClampedArray | undefined {
  if (row < 0 || row >= height) return undefined;
  const start = 4 * width * (row % STRIP_ROWS);
  return strips[Math.floor(row / STRIP_ROWS)]?.subarray(start, start + 4 * width);
}

/** Returns the bytes that the images take together, without the strips that they share with `others`. */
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

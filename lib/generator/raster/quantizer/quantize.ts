// Reduces an image to a palette of at most 256 colours.

import { readWords } from '../pixel-words';
import type { QuantizeOptions } from '../types';
import { countColors, toColor, toPoint } from './color-counts';
import { ditherPixels } from './dither';
import { choosePalette } from './palette';

export interface IndexedImage {
  /** Colours as little-endian RGBA words; those with alpha come first. */
  readonly palette: Uint32Array;
  readonly indices: Uint8Array;
}

/** The mean distance per lost point of quality. */
const DISTANCE_PER_POINT = 0.08;

/** The image in at most `maxColors` colours. Fails when it would fall below `minQuality`. */
export function quantizePixels(
  image: ImageData,
  { minQuality = 0, targetQuality = 80, speed = 4, maxColors = 0 }: QuantizeOptions,
): IndexedImage {
  if (image.width < 4 || image.height < 4) throw new Error('Image too small for quantization');
  const pixels = readWords(image);
  const counts = countColors(pixels);
  const limit = Math.min(256, Math.max(2, maxColors || 256));
  const exact = counts.exact && counts.size <= limit;
  const palette = exact
    ? { points: counts.points, error: 0 }
    : choosePalette(counts, {
        maxColors: limit,
        targetError: ((100 - targetQuality) * DISTANCE_PER_POINT) ** 2,
        rounds: Math.max(0, Math.ceil((10 - speed) / 3)),
      });
  const quality = Math.max(0, 100 - Math.sqrt(palette.error) / DISTANCE_PER_POINT);
  if (quality < minQuality) throw new Error(`A palette reaches quality ${Math.floor(quality)} of ${minQuality}`);
  return orderPalette(ditherPixels(pixels, image.width, snapColors(palette.points)), palette.points);
}

/** The pixels that a file with this palette shows. */
export function expandPalette({ width, height }: ImageData, { palette, indices }: IndexedImage): ImageData {
  const image = new ImageData(width, height);
  const pixels = readWords(image);
  for (let pixel = 0; pixel < indices.length; pixel++) pixels[pixel] = palette[indices[pixel] ?? 0] ?? 0;
  return image;
}

/** Rounds the palette to colours that a file can hold, in place, and keeps solid colours solid. */
function snapColors(points: Float32Array): Float32Array {
  for (let at = 0; at < points.length; at += 4) {
    const color = toColor(points, at);
    toPoint(color >>> 24 >= 252 ? (color | 0xff000000) >>> 0 : color, points, at);
  }
  return points;
}

/** Drops unused colours and puts those with alpha first, since a PNG lists alphas only up to the last of them. */
function orderPalette(indices: Uint8Array, points: Float32Array): IndexedImage {
  const used = new Uint8Array(points.length / 4);
  for (let pixel = 0; pixel < indices.length; pixel++) used[indices[pixel] ?? 0] = 1;
  const colors = Array.from(used, (_, index) => ({ index, color: toColor(points, index * 4) })).filter(
    ({ index }) => used[index],
  );
  const isSolid = (color: number) => (color >>> 24 === 255 ? 1 : 0);
  colors.sort((first, second) => isSolid(first.color) - isSolid(second.color) || first.color - second.color);
  const places = new Uint8Array(256);
  colors.forEach(({ index }, place) => {
    places[index] = place;
  });
  for (let pixel = 0; pixel < indices.length; pixel++) indices[pixel] = places[indices[pixel] ?? 0] ?? 0;
  return { palette: Uint32Array.from(colors, ({ color }) => color), indices };
}

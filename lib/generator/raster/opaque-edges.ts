// Handles images that are opaque up to their edges, such as photos and logos on a background of their own.
import { findAlphaBounds } from './alpha-bounds';
import type { PixelImage, Placement } from './recipes';
import type { PixelBounds } from './types';

/** Pixels count as opaque from this alpha on because scaling leaves edges slightly translucent. */
const MIN_OPAQUE_ALPHA = 240;
/** Tiles with smaller colour differences count as plain because noise would otherwise become a pattern. */
const MIN_COLOR_DISTANCE = 24;

/**
 * Pixels are opaque from this share of the largest difference from the background: over a gradient, the difference
 * varies even within one colour.
 */
const OPAQUE_SHARE = 0.75;

/** Shares of a tile's side: the edge that may be translucent, and the corner that may be rounded off. */
const SOFT_EDGE = 0.02;
const CORNER = 0.25;

/** Returns the data offsets of the pixels along all four sides, without the share `corner` at both ends of each. */
function findEdges({ width }: PixelImage, area: PixelBounds, corner: number): readonly (readonly number[])[] {
  const read = (length: number, getIndex: (position: number) => number) => {
    const pixels: number[] = [];
    for (let position = Math.ceil(length * corner); position < length * (1 - corner); position++)
      pixels.push(getIndex(position) * 4);
    return pixels;
  };
  const start = area.top * width + area.left;
  return [
    read(area.width, (x) => start + x),
    read(area.width, (x) => start + (area.height - 1) * width + x),
    read(area.height, (y) => start + y * width),
    read(area.height, (y) => start + y * width + area.width - 1),
  ];
}

const areOpaque = ({ data }: PixelImage, pixels: readonly number[]): boolean =>
  pixels.every((pixel) => (data[pixel + 3] ?? 0) >= MIN_OPAQUE_ALPHA);

/** Repeats the outermost pixels of the area at `placement` up to the edges of the image, if all of them are opaque. */
export function extendOpaqueEdges(image: PixelImage, placement: Placement): PixelImage {
  const { data, width, height } = image;
  const area = { left: placement.x, top: placement.y, width: placement.width, height: placement.height };
  if (!areOpaque(image, findEdges(image, area, 0).flat())) return image;
  const source = new Uint32Array(data.buffer, data.byteOffset, width * height);
  const extended = new Uint32Array(width * height);
  const clamp = (position: number, start: number, length: number) =>
    Math.min(Math.max(position, start), start + length - 1);
  for (let y = 0, index = 0; y < height; y++) {
    const row = clamp(y, placement.y, placement.height) * width;
    for (let x = 0; x < width; x++) extended[index++] = source[row + clamp(x, placement.x, placement.width)] ?? 0;
  }
  return { width, height, data: new Uint8ClampedArray(extended.buffer) };
}

/**
 * Turns every pixel black and keeps its alpha. In an opaque tile, whose outline would hide the motif, the alpha depends
 * on how much a pixel differs from the background colour at the edges.
 */
export function drawSilhouette(image: PixelImage): PixelImage {
  const { data, width, height } = image;
  const silhouette = new Uint8ClampedArray(data.length);
  const shares = measureTile(image);
  for (let offset = 3; offset < data.length; offset += 4)
    silhouette[offset] = (data[offset] ?? 0) * (shares?.[offset >> 2] ?? 1);
  return { width, height, data: silhouette };
}

/** How much each pixel of an opaque tile differs from its background, 0..1. Null for plain tiles and other images. */
function measureTile(image: PixelImage): Float32Array | null {
  const bounds = findAlphaBounds(image);
  if (!bounds) return null;
  const soft = Math.ceil(Math.max(bounds.width, bounds.height) * SOFT_EDGE);
  const area = {
    left: bounds.left + soft,
    top: bounds.top + soft,
    width: bounds.width - 2 * soft,
    height: bounds.height - 2 * soft,
  };
  const sides = findEdges(image, area, CORNER);
  const edges = sides.flat();
  if (edges.length === 0 || !areOpaque(image, edges)) return null;
  const { data, width } = image;
  const getQuantile = (values: readonly number[], share = 0.5) =>
    values.toSorted((a, b) => a - b)[Math.floor(values.length * share)] ?? 0;
  // The background can be a gradient, from the median colour of one side to that of the opposite side.
  const channels = [0, 1, 2].map((channel) => {
    const [top = 0, bottom = 0, left = 0, right = 0] = sides.map((side) =>
      getQuantile(side.map((pixel) => data[pixel + channel] ?? 0)),
    );
    const middle = (top + bottom + left + right) / 4;
    return { channel, middle, across: (right - left) / area.width, down: (bottom - top) / area.height };
  });
  const measure = (offset: number) => {
    const x = ((offset / 4) % width) - area.left - area.width / 2;
    const y = Math.floor(offset / 4 / width) - area.top - area.height / 2;
    let sum = 0;
    for (const { channel, middle, across, down } of channels) {
      sum += ((data[offset + channel] ?? 0) - middle - x * across - y * down) ** 2;
    }
    return Math.sqrt(sum);
  };
  let farthest = 0;
  const distances = Float32Array.from({ length: data.length / 4 }, (_, pixel) => {
    const distance = measure(pixel * 4);
    // The colours of translucent pixels are too imprecise.
    if ((data[pixel * 4 + 3] ?? 0) >= MIN_OPAQUE_ALPHA) farthest = Math.max(farthest, distance);
    return distance;
  });
  if (farthest < MIN_COLOR_DISTANCE) return null;
  // Tolerates gradients that aren't linear. The 90th percentile ignores a motif that touches the edges in a few places.
  const tolerance = Math.min(getQuantile(edges.map(measure), 0.9), farthest / 2);
  const opaque = farthest * OPAQUE_SHARE;
  return distances.map((distance) => Math.min(1, Math.max(0, distance - tolerance) / (opaque - tolerance)));
}

// Pictures that are opaque up to their edges, such as photos and logos on a ground of their own.
import { findAlphaBounds } from './alpha-bounds';
import type { PixelImage, Place } from './recipes';
import type { PixelBounds } from './types';

/** Scaling leaves edges a little less than opaque. */
const LEAST_ALPHA = 240;
/** Pictures with smaller differences count as one plain colour, as noise would become a pattern. */
const LEAST_DISTANCE = 24;

/** Of the largest difference, from which on pixels are opaque: one colour differs more here than there from a gradient. */
const OPAQUE_SHARE = 0.75;

/** Shares of a tile's side: what may be half covered, and what may be cut off. */
const SOFT_EDGE = 0.02;
const CORNER = 0.25;

/** Where the pixels along the top, bottom, left and right of an area lie. The given share of each is left out at its ends. */
function findEdges({ width }: PixelImage, area: PixelBounds, corner: number): readonly (readonly number[])[] {
  const read = (length: number, place: (at: number) => number) => {
    const pixels: number[] = [];
    for (let at = Math.ceil(length * corner); at < length * (1 - corner); at++) pixels.push(place(at) * 4);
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
  pixels.every((pixel) => (data[pixel + 3] ?? 0) >= LEAST_ALPHA);

/** The outermost pixels of a picture that lies at `place` go on to the edges of the image, if all are opaque. */
export function extendOpaqueEdges(image: PixelImage, place: Place): PixelImage {
  const { data, width, height } = image;
  const area = { left: place.x, top: place.y, width: place.width, height: place.height };
  if (!areOpaque(image, findEdges(image, area, 0).flat())) return image;
  const source = new Uint32Array(data.buffer, data.byteOffset, width * height);
  const extended = new Uint32Array(width * height);
  const clamp = (at: number, start: number, length: number) => Math.min(Math.max(at, start), start + length - 1);
  for (let y = 0, at = 0; y < height; y++) {
    const row = clamp(y, place.y, place.height) * width;
    for (let x = 0; x < width; x++) extended[at++] = source[row + clamp(x, place.x, place.width)] ?? 0;
  }
  return { width, height, data: new Uint8ClampedArray(extended.buffer) };
}

/**
 * Every pixel black, with the alpha it has. The outline of an opaque tile says nothing: there, a pixel is the more opaque
 * the more it differs from the usual colour at the edges.
 */
export function drawSilhouette(image: PixelImage): PixelImage {
  const { data, width, height } = image;
  const silhouette = new Uint8ClampedArray(data.length);
  const shares = measureTile(image);
  for (let at = 3; at < data.length; at += 4) silhouette[at] = (data[at] ?? 0) * (shares?.[at >> 2] ?? 1);
  return { width, height, data: silhouette };
}

/** How much each pixel of a tile differs from its ground, up to 1. Null for other pictures, and for plain tiles. */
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
  const rankOf = (values: readonly number[], share = 0.5) =>
    values.toSorted((a, b) => a - b)[Math.floor(values.length * share)] ?? 0;
  // The ground can be a gradient, from the usual colour of one side to that of the other.
  const channels = [0, 1, 2].map((channel) => {
    const [top = 0, bottom = 0, left = 0, right = 0] = sides.map((side) =>
      rankOf(side.map((pixel) => data[pixel + channel] ?? 0)),
    );
    const middle = (top + bottom + left + right) / 4;
    return { channel, middle, across: (right - left) / area.width, down: (bottom - top) / area.height };
  });
  const measure = (at: number) => {
    const x = ((at / 4) % width) - area.left - area.width / 2;
    const y = Math.floor(at / 4 / width) - area.top - area.height / 2;
    let sum = 0;
    for (const { channel, middle, across, down } of channels) {
      sum += ((data[at + channel] ?? 0) - middle - x * across - y * down) ** 2;
    }
    return Math.sqrt(sum);
  };
  let farthest = 0;
  const distances = Float32Array.from({ length: data.length / 4 }, (_, pixel) => {
    const distance = measure(pixel * 4);
    // Colours that hardly show are far from exact.
    if ((data[pixel * 4 + 3] ?? 0) >= LEAST_ALPHA) farthest = Math.max(farthest, distance);
    return distance;
  });
  if (farthest < LEAST_DISTANCE) return null;
  // Other gradients differ from that. What touches the edges in few places is no ground.
  const ground = Math.min(rankOf(edges.map(measure), 0.9), farthest / 2);
  const opaque = farthest * OPAQUE_SHARE;
  return distances.map((distance) => Math.min(1, Math.max(0, distance - ground) / (opaque - ground)));
}

// Pictures that are opaque up to their edges, such as photos and logos on a ground of their own.
import { findAlphaBounds } from './alpha-bounds';
import type { PixelImage, Place } from './recipes';
import type { PixelBounds } from './types';

/** Scaling leaves edges a little less than opaque. */
const LEAST_ALPHA = 240;
/** Pictures with smaller differences count as one plain colour, as noise would become a pattern. */
const LEAST_DISTANCE = 24;

/** Shares of a tile's side: what may be half covered, and what may be cut off. */
const SOFT_EDGE = 0.02;
const CORNER = 0.25;

/** Where the pixels along the edges of an area lie. The given share of a side is left out at its ends. */
function findEdgePixels({ width }: PixelImage, area: PixelBounds, corner: number): readonly number[] {
  const right = area.left + area.width - 1;
  const bottom = area.top + area.height - 1;
  const pixels: number[] = [];
  for (let x = Math.ceil(area.width * corner); x < area.width * (1 - corner); x++) {
    pixels.push(area.top * width + area.left + x, bottom * width + area.left + x);
  }
  for (let y = Math.ceil(area.height * corner); y < area.height * (1 - corner); y++) {
    pixels.push((area.top + y) * width + area.left, (area.top + y) * width + right);
  }
  return pixels.map((pixel) => pixel * 4);
}

const areOpaque = ({ data }: PixelImage, pixels: readonly number[]): boolean =>
  pixels.every((pixel) => (data[pixel + 3] ?? 0) >= LEAST_ALPHA);

/** The outermost pixels of a picture that lies at `place` go on to the edges of the image, if all are opaque. */
export function extendOpaqueEdges(image: PixelImage, place: Place): PixelImage {
  const { data, width, height } = image;
  const area = { left: place.x, top: place.y, width: place.width, height: place.height };
  if (!areOpaque(image, findEdgePixels(image, area, 0))) return image;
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
  const edges = findEdgePixels(
    image,
    {
      left: bounds.left + soft,
      top: bounds.top + soft,
      width: bounds.width - 2 * soft,
      height: bounds.height - 2 * soft,
    },
    CORNER,
  );
  if (edges.length === 0 || !areOpaque(image, edges)) return null;
  const { data } = image;
  const rankOf = (values: readonly number[], share = 0.5) =>
    values.toSorted((a, b) => a - b)[Math.floor(values.length * share)] ?? 0;
  const [red = 0, green = 0, blue = 0] = [0, 1, 2].map((channel) =>
    rankOf(edges.map((pixel) => data[pixel + channel] ?? 0)),
  );
  const measure = (at: number) => {
    const differences = [(data[at] ?? 0) - red, (data[at + 1] ?? 0) - green, (data[at + 2] ?? 0) - blue] as const;
    return Math.sqrt(differences[0] ** 2 + differences[1] ** 2 + differences[2] ** 2);
  };
  let farthest = 0;
  const distances = Float32Array.from({ length: data.length / 4 }, (_, pixel) => {
    const distance = measure(pixel * 4);
    // Colours that hardly show are far from exact.
    if ((data[pixel * 4 + 3] ?? 0) >= LEAST_ALPHA) farthest = Math.max(farthest, distance);
    return distance;
  });
  if (farthest < LEAST_DISTANCE) return null;
  // The ground can be a gradient. What touches the edges in few places is none of it.
  const ground = Math.min(rankOf(edges.map(measure), 0.9), farthest / 2);
  return distances.map((distance) => Math.min(1, Math.max(0, distance - ground) / (farthest - ground)));
}

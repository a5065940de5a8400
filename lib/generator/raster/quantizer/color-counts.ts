// Counts the colours of an image. Colours live in a space where distances match what the eye sees: alpha is multiplied
// in, so that faint pixels weigh little, and the channels are weighted.

/** How much a step of red, green, blue and alpha counts. */
const [RED, GREEN, BLUE, ALPHA] = [0.8, 1, 0.6, 1];

/** Points in colour space, four coordinates each, with the number of pixels behind them. */
export interface ColorCounts {
  readonly points: Float32Array;
  readonly weights: Float32Array;
  readonly size: number;
  /** No two colours were merged. */
  readonly exact: boolean;
}

const MAX_COLORS = 1 << 13;
const SLOTS = MAX_COLORS * 2;

/** The colours of RGBA pixels read as little-endian words. Past 8,192 colours neighbours are merged. */
export function countColors(pixels: Uint32Array): ColorCounts {
  for (let dropped = 0; ; dropped++) {
    const counts = tryToCount(pixels, dropped);
    if (counts) return counts;
  }
}

function tryToCount(pixels: Uint32Array, droppedBits: number): ColorCounts | undefined {
  const mask = ((0xff << droppedBits) & 0xff) * 0x01010101;
  const slots = new Int32Array(SLOTS).fill(-1);
  const keys = new Int32Array(MAX_COLORS);
  // Sums of a million pixels need the room of doubles.
  const sums = new Float64Array(MAX_COLORS * 4);
  const weights = new Float32Array(MAX_COLORS);
  let size = 0;
  for (let start = 0; start < pixels.length; ) {
    const color = pixels[start] ?? 0;
    let end = start + 1;
    while (pixels[end] === color) end++;
    const run = end - start;
    start = end;
    // What is invisible has no colour.
    const key = color >>> 24 === 0 ? 0 : color & mask;
    let slot = Math.imul(key ^ (key >>> 15), 0x2c1b3c6d) >>> 18;
    let entry = slots[slot] ?? -1;
    while (entry >= 0 && keys[entry] !== key) {
      slot = (slot + 1) % SLOTS;
      entry = slots[slot] ?? -1;
    }
    if (entry < 0) {
      if (size === MAX_COLORS) return undefined;
      entry = size++;
      slots[slot] = entry;
      keys[entry] = key;
    }
    weights[entry] = (weights[entry] ?? 0) + run;
    addPoint(sums, entry * 4, color, run);
  }
  const points = Float32Array.from(sums.subarray(0, size * 4), (sum, index) => sum / (weights[index >> 2] ?? 1));
  return { points, weights: weights.subarray(0, size), size, exact: droppedBits === 0 };
}

function addPoint(points: Float32Array | Float64Array, at: number, color: number, times: number): void {
  const alpha = color >>> 24;
  const share = (alpha / 255) * times;
  points[at] = (points[at] ?? 0) + (color & 255) * share * RED;
  points[at + 1] = (points[at + 1] ?? 0) + ((color >>> 8) & 255) * share * GREEN;
  points[at + 2] = (points[at + 2] ?? 0) + ((color >>> 16) & 255) * share * BLUE;
  points[at + 3] = (points[at + 3] ?? 0) + alpha * times * ALPHA;
}

/** Writes a colour's point to `target` at `at`. */
export function toPoint(color: number, target: Float32Array, at = 0): void {
  target.fill(0, at, at + 4);
  addPoint(target, at, color, 1);
}

/** The colour of a point, as a little-endian RGBA word. */
export function toColor(points: Float32Array, at: number): number {
  const alpha = Math.min(255, Math.max(0, Math.round((points[at + 3] ?? 0) / ALPHA)));
  if (alpha === 0) return 0;
  const channel = (value: number, weight: number) =>
    Math.min(255, Math.max(0, Math.round((value * 255) / (alpha * weight))));
  const red = channel(points[at] ?? 0, RED);
  const green = channel(points[at + 1] ?? 0, GREEN);
  const blue = channel(points[at + 2] ?? 0, BLUE);
  return ((alpha << 24) | (blue << 16) | (green << 8) | red) >>> 0;
}

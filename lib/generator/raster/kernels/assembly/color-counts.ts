import { toPoint } from './color-space';

const MAX_COLORS = 8192;
const SLOTS = MAX_COLORS * 2;

const slots = new StaticArray<i32>(SLOTS);
const keys = new StaticArray<u32>(MAX_COLORS);
/** Sums of a million pixels need the precision of doubles. Each colour has four. */
const sums = new StaticArray<f64>(MAX_COLORS * 4);

/** The counted colours: their number, how often each occurs, and their points. */
export let colorCount = 0;
export const weights = new StaticArray<f32>(MAX_COLORS);
export const points = new StaticArray<f32>(MAX_COLORS * 4);
/** False when colours had to be merged. */
export let isExact = true;

export function pointAt(color: i32): v128 {
  return v128.load(changetype<usize>(points) + ((<usize>color) << 4));
}

/** Counts the colours of the pixels. Beyond 8192, neighbouring colours are merged. */
export function countColors(pixels: usize, length: i32): void {
  let droppedBits = 0;
  while (!tryToCount(pixels, length, droppedBits)) droppedBits++;
  isExact = droppedBits === 0;
  const first = changetype<usize>(sums);
  for (let color = 0; color < colorCount; color++) {
    const weight = f64x2.splat(weights[color]);
    const sum = first + ((<usize>color) << 5);
    const low = f32x4.demote_f64x2_zero(f64x2.div(v128.load(sum), weight));
    const high = f32x4.demote_f64x2_zero(f64x2.div(v128.load(sum, 16), weight));
    const point = v128.shuffle<f32>(low, high, 0, 1, 4, 5);
    v128.store(changetype<usize>(points) + ((<usize>color) << 4), point);
  }
}

function tryToCount(pixels: usize, length: i32, droppedBits: i32): bool {
  const mask = ((0xff << droppedBits) & 0xff) * 0x01010101;
  memory.fill(changetype<usize>(slots), 0xff, SLOTS * 4);
  colorCount = 0;
  const end = pixels + ((<usize>length) << 2);
  while (pixels < end) {
    const color = load<u32>(pixels);
    const start = pixels;
    do pixels += 4;
    while (pixels < end && load<u32>(pixels) === color);
    const run = <f64>((pixels - start) >> 2);
    // All invisible pixels count as the same colour.
    const entry = findEntry(color >> 24 === 0 ? 0 : color & mask);
    if (entry < 0) return false;
    weights[entry] += <f32>run;
    const point = toPoint(color);
    const times = f64x2.splat(run);
    const sum = changetype<usize>(sums) + ((<usize>entry) << 5);
    const low = f64x2.promote_low_f32x4(point);
    const high = f64x2.promote_low_f32x4(v128.shuffle<f32>(point, point, 2, 3, 2, 3));
    v128.store(sum, f64x2.add(v128.load(sum), f64x2.mul(low, times)));
    v128.store(sum, f64x2.add(v128.load(sum, 16), f64x2.mul(high, times)), 16);
  }
  return true;
}

/** Returns the index of a colour, or -1 when there is no room for a new one. */
function findEntry(key: u32): i32 {
  let slot = ((key ^ (key >> 15)) * 0x2c1b3c6d) >> 18;
  let entry = slots[slot];
  while (entry >= 0 && keys[entry] !== key) {
    slot = (slot + 1) & (SLOTS - 1);
    entry = slots[slot];
  }
  if (entry >= 0) return entry;
  if (colorCount === MAX_COLORS) return -1;
  entry = colorCount++;
  slots[slot] = entry;
  keys[entry] = key;
  weights[entry] = 0;
  memory.fill(changetype<usize>(sums) + ((<usize>entry) << 5), 0, 32);
  return entry;
}

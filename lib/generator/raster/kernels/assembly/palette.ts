// Chooses the colours of a palette: the counted colours are split where they differ most, then each palette colour
// moves to the middle of the colours that are nearest to it.
import { colorCount, countColors, isExact, pointAt, weights } from './color-counts';
import { toColor, toPoint } from './color-space';
import { distance, findNearest, getPaletteColor, MAX_PALETTE, preparePalette, setPaletteColor } from './palette-search';

const MAX_COLORS = 8192;

/** The indices of the counted colours. Those in the same box are next to each other. */
const order = new StaticArray<i32>(MAX_COLORS);
/** For each counted colour, the index of the nearest palette colour found so far. */
const nearest = new StaticArray<u8>(MAX_COLORS);

const boxStarts = new StaticArray<i32>(MAX_PALETTE);
const boxEnds = new StaticArray<i32>(MAX_PALETTE);
/** The axis along which a box's colours differ most. */
const boxAxes = new StaticArray<i32>(MAX_PALETTE);
/** Sum of the squared distances to the box's mean. */
const boxErrors = new StaticArray<f64>(MAX_PALETTE);

const sums = new StaticArray<f64>(MAX_PALETTE * 4);
const members = new StaticArray<f64>(MAX_PALETTE);

/** The mean squared distance between the image's colours and the palette's. */
let error: f64 = 0;

export function getPaletteError(): f64 {
  return error;
}

/**
 * Chooses the palette of an image. Splitting stops at `maxColors`, or at a mean squared distance of `targetError`,
 * because fewer colours make smaller files.
 */
export function choosePalette(pixels: usize, length: i32, maxColors: i32, targetError: f64, rounds: i32): void {
  countColors(pixels, length);
  if (isExact && colorCount <= maxColors) {
    for (let color = 0; color < colorCount; color++) setPaletteColor(color, pointAt(color));
    error = 0;
    finishPalette(colorCount);
    return;
  }
  const size = splitColors(maxColors, targetError * <f64>length);
  preparePalette(size);
  for (let round = 0; round < rounds; round++) moveColors(size);
  error /= <f64>length;
  finishPalette(size);
}

/** Rounds the colours to values that a file can contain, and makes almost opaque colours opaque. */
function finishPalette(size: i32): void {
  for (let color = 0; color < size; color++) {
    const rounded = toColor(getPaletteColor(color));
    setPaletteColor(color, toPoint(rounded >> 24 >= 252 ? rounded | 0xff000000 : rounded));
  }
  preparePalette(size);
}

function splitColors(maxColors: i32, maxError: f64): i32 {
  for (let color = 0; color < colorCount; color++) order[color] = color;
  measureBox(0, 0, colorCount);
  error = boxErrors[0];
  let size = 1;
  while (size < maxColors && error > maxError) {
    let widest = 0;
    for (let box = 1; box < size; box++) if (boxErrors[box] > boxErrors[widest]) widest = box;
    const before = boxErrors[widest];
    if (before <= 0) break;
    const end = boxEnds[widest];
    const middle = splitBox(widest);
    measureBox(widest, boxStarts[widest], middle);
    measureBox(size, middle, end);
    error += boxErrors[widest] + boxErrors[size] - before;
    size++;
  }
  for (let box = 0; box < size; box++) {
    // The box of a colour is a good first guess for its nearest palette colour.
    for (let index = boxStarts[box]; index < boxEnds[box]; index++) {
      nearest[order[index]] = <u8>box;
    }
  }
  return size;
}

/** Stores a box with the colours from `start` to `end`, and makes its mean a palette colour. */
function measureBox(box: i32, start: i32, end: i32): void {
  let total: f64 = 0;
  let lowSum = f64x2.splat(0);
  let highSum = f64x2.splat(0);
  let lowSquares = f64x2.splat(0);
  let highSquares = f64x2.splat(0);
  for (let index = start; index < end; index++) {
    const color = order[index];
    const point = pointAt(color);
    const weight = f64x2.splat(weights[color]);
    const low = f64x2.promote_low_f32x4(point);
    const high = f64x2.promote_low_f32x4(v128.shuffle<f32>(point, point, 2, 3, 2, 3));
    total += f64x2.extract_lane(weight, 0);
    lowSum = f64x2.add(lowSum, f64x2.mul(low, weight));
    highSum = f64x2.add(highSum, f64x2.mul(high, weight));
    lowSquares = f64x2.add(lowSquares, f64x2.mul(f64x2.mul(low, low), weight));
    highSquares = f64x2.add(highSquares, f64x2.mul(f64x2.mul(high, high), weight));
  }
  const lowMean = f64x2.div(lowSum, f64x2.splat(total));
  const highMean = f64x2.div(highSum, f64x2.splat(total));
  const lowErrors = f64x2.sub(lowSquares, f64x2.mul(lowSum, lowMean));
  const highErrors = f64x2.sub(highSquares, f64x2.mul(highSum, highMean));
  const red = f64x2.extract_lane(lowErrors, 0);
  const green = f64x2.extract_lane(lowErrors, 1);
  const blue = f64x2.extract_lane(highErrors, 0);
  const alpha = f64x2.extract_lane(highErrors, 1);
  const most = max(max(red, green), max(blue, alpha));
  const means = v128.shuffle<f32>(f32x4.demote_f64x2_zero(lowMean), f32x4.demote_f64x2_zero(highMean), 0, 1, 4, 5);
  setPaletteColor(box, means);
  boxStarts[box] = start;
  boxEnds[box] = end;
  boxAxes[box] = most === red ? 0 : most === green ? 1 : most === blue ? 2 : 3;
  // Rounding would leave a small error in a box with only one colour.
  boxErrors[box] = end - start < 2 ? 0 : max(0, red) + max(0, green) + max(0, blue) + max(0, alpha);
}

/** Puts the colours below the box's mean first and returns where the others begin. */
function splitBox(box: i32): i32 {
  const axis = (<usize>boxAxes[box]) << 2;
  const start = boxStarts[box];
  const end = boxEnds[box];
  const border = readAxis(getPaletteColor(box), axis);
  let middle = start;
  for (let index = start; index < end; index++) {
    const color = order[index];
    if (readAxis(pointAt(color), axis) >= border) continue;
    order[index] = order[middle];
    order[middle] = color;
    middle++;
  }
  // Neither half may be empty.
  return min(end - 1, max(start + 1, middle));
}

const axisBuffer = new StaticArray<f32>(4);

function readAxis(point: v128, offset: usize): f32 {
  v128.store(changetype<usize>(axisBuffer), point);
  return load<f32>(changetype<usize>(axisBuffer) + offset);
}

/** Moves each palette colour to the mean of the colours that are nearest to it. */
function moveColors(size: i32): void {
  memory.fill(changetype<usize>(sums), 0, (<usize>size) << 5);
  memory.fill(changetype<usize>(members), 0, (<usize>size) << 3);
  error = 0;
  for (let color = 0; color < colorCount; color++) {
    const point = pointAt(color);
    const weight = <f64>weights[color];
    const found = findNearest(point, nearest[color]);
    nearest[color] = <u8>found;
    error += <f64>distance * weight;
    members[found] += weight;
    const sum = changetype<usize>(sums) + ((<usize>found) << 5);
    const times = f64x2.splat(weight);
    const low = f64x2.promote_low_f32x4(point);
    const high = f64x2.promote_low_f32x4(v128.shuffle<f32>(point, point, 2, 3, 2, 3));
    v128.store(sum, f64x2.add(v128.load(sum), f64x2.mul(low, times)));
    v128.store(sum, f64x2.add(v128.load(sum, 16), f64x2.mul(high, times)), 16);
  }
  for (let color = 0; color < size; color++) {
    const count = members[color];
    if (count === 0) continue;
    const sum = changetype<usize>(sums) + ((<usize>color) << 5);
    const low = f32x4.demote_f64x2_zero(f64x2.div(v128.load(sum), f64x2.splat(count)));
    const high = f32x4.demote_f64x2_zero(f64x2.div(v128.load(sum, 16), f64x2.splat(count)));
    setPaletteColor(color, v128.shuffle<f32>(low, high, 0, 1, 4, 5));
  }
  preparePalette(size);
}

// Scales a square RGBA image down with the Magic Kernel Sharp 2013 filter. Each source row is scaled across once and
// then added to the few target rows that it touches, so that the intermediate result stays in the processor's cache.

const REACH: f64 = 2.5;
const MAX_SIZE = 4096;

/** For each target pixel the first source pixel of its window and how many there are. */
const starts = new StaticArray<i32>(MAX_SIZE);
const counts = new StaticArray<i32>(MAX_SIZE);

function weigh(distance: f64): f64 {
  const x = Math.abs(distance);
  if (x >= 2.5) return 0;
  if (x >= 1.5) return -0.125 * (x - 2.5) * (x - 2.5);
  if (x >= 0.5) return 0.25 * (4 * x * x - 11 * x + 7);
  return 1.0625 - 1.75 * x * x;
}

/** How many weights there is room for each target pixel. */
function getStride(size: i32, target: i32): i32 {
  return <i32>Math.ceil((REACH * 2 * <f64>size) / <f64>target) + 3;
}

function prepareWeights(size: i32, target: i32, weights: usize): void {
  const scale = <f64>target / <f64>size;
  const stride = getStride(size, target);
  for (let pixel = 0; pixel < target; pixel++) {
    const centre = (<f64>pixel + 0.5) / scale;
    const first = max(0, <i32>Math.floor(centre - REACH / scale));
    const last = min(size - 1, <i32>Math.ceil(centre + REACH / scale));
    let total: f64 = 0;
    for (let source = first; source <= last; source++) total += weigh((<f64>source + 0.5 - centre) * scale);
    for (let source = first; source <= last; source++) {
      const weight = weigh((<f64>source + 0.5 - centre) * scale) / total;
      store<f32>(weights + ((<usize>(pixel * stride + source - first)) << 2), <f32>weight);
    }
    starts[pixel] = first;
    counts[pixel] = last - first + 1;
  }
}

/** How much memory `resize` needs at `work`. */
export function measureResize(size: i32, target: i32): i32 {
  return (getStride(size, target) * 4 + 16 * (1 + 8)) * target + size * 16;
}

/** Writes the image at `source`, `size` pixels a side, to `result` at `target` pixels a side. */
export function resize(source: usize, size: i32, result: usize, target: i32, work: usize): void {
  const stride = getStride(size, target);
  const line = work;
  const scaled = line + <usize>size * 16;
  // Eight target rows take turns in being added up; a source row touches at most six.
  const sums = scaled + <usize>target * 16;
  const weights = sums + <usize>target * 16 * 8;
  prepareWeights(size, target, weights);
  memory.fill(sums, 0, <usize>target * 16 * 8);

  let firstOpen = 0;
  for (let y = 0; y < size; y++) {
    readLine(source + <usize>(y * size) * 4, size, line);
    scaleLine(line, target, stride, weights, scaled);
    for (let row = firstOpen; row < target && starts[row] <= y; row++) {
      const at = y - starts[row];
      const sum = sums + <usize>((row & 7) * target) * 16;
      if (at < counts[row]) addLine(scaled, target, load<f32>(weights + ((<usize>(row * stride + at)) << 2)), sum);
    }
    while (firstOpen < target && starts[firstOpen] + counts[firstOpen] - 1 <= y) {
      const sum = sums + <usize>((firstOpen & 7) * target) * 16;
      writeLine(sum, target, result + <usize>(firstOpen * target) * 4);
      memory.fill(sum, 0, <usize>target * 16);
      firstOpen++;
    }
  }
}

/** Pixels as four floats each, with alpha multiplied in. */
function readLine(source: usize, size: i32, line: usize): void {
  const opaque = f32x4.splat(255);
  for (let x = 0; x < size; x++) {
    const bytes = v128.load32_zero(source + ((<usize>x) << 2));
    const pixel = f32x4.convert_i32x4_u(i32x4.extend_low_i16x8_u(i16x8.extend_low_i8x16_u(bytes)));
    const alpha = f32x4.div(f32x4.splat(f32x4.extract_lane(pixel, 3)), opaque);
    v128.store(line + ((<usize>x) << 4), f32x4.mul(pixel, f32x4.replace_lane(alpha, 3, 1)));
  }
}

function scaleLine(line: usize, target: i32, stride: i32, weights: usize, scaled: usize): void {
  const none = f32x4.splat(0);
  for (let x = 0; x < target; x++) {
    let weight = weights + ((<usize>(x * stride)) << 2);
    let pixel = line + ((<usize>starts[x]) << 4);
    const end = pixel + ((<usize>counts[x]) << 4);
    let sum = f32x4.splat(0);
    for (; pixel < end; pixel += 16, weight += 4) {
      sum = f32x4.add(sum, f32x4.mul(v128.load(pixel), v128.load32_splat(weight)));
    }
    // The filter's negative lobes must not carry over into the second direction.
    v128.store(scaled + ((<usize>x) << 4), f32x4.max(none, sum));
  }
}

function addLine(scaled: usize, target: i32, weight: f32, sum: usize): void {
  const weights = f32x4.splat(weight);
  for (let at: usize = 0, end = (<usize>target) << 4; at < end; at += 16) {
    v128.store(sum + at, f32x4.add(v128.load(sum + at), f32x4.mul(v128.load(scaled + at), weights)));
  }
}

/** Pixels as four bytes each, with alpha taken out again. */
function writeLine(sum: usize, target: i32, result: usize): void {
  const none = f32x4.splat(0);
  const most = f32x4.splat(255);
  for (let x = 0; x < target; x++) {
    const pixel = v128.load(sum + ((<usize>x) << 4));
    const alpha = f32x4.nearest(f32x4.max(none, f32x4.min(most, f32x4.splat(f32x4.extract_lane(pixel, 3)))));
    const solid = f32x4.extract_lane(alpha, 0);
    if (solid === 0) {
      store<u32>(result + ((<usize>x) << 2), 0);
      continue;
    }
    const straight = f32x4.replace_lane(f32x4.div(f32x4.mul(pixel, most), alpha), 3, solid);
    const channels = i32x4.trunc_sat_f32x4_u(f32x4.nearest(f32x4.max(none, f32x4.min(most, straight))));
    const words = i16x8.narrow_i32x4_u(channels, channels);
    store<u32>(result + ((<usize>x) << 2), i32x4.extract_lane(i8x16.narrow_i16x8_u(words, words), 0));
  }
}

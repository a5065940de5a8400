// Scales a square RGBA image down with the Magic Kernel Sharp 2013 filter. Each source row is scaled horizontally once
// and then added to the few target rows that it contributes to, so that intermediate results stay in the CPU cache.
import { readPixel, writePixel } from './pixel';

const REACH: f64 = 2.5;
function weigh(distance: f64): f64 {
  const x = Math.abs(distance);
  if (x >= 2.5) return 0;
  if (x >= 1.5) return -0.125 * (x - 2.5) * (x - 2.5);
  if (x >= 0.5) return 0.25 * (4 * x * x - 11 * x + 7);
  return 1.0625 - 1.75 * x * x;
}

/** The number of weights reserved for each target pixel. */
function getStride(size: i32, target: i32): i32 {
  return <i32>Math.ceil((REACH * 2 * <f64>size) / <f64>target) + 3;
}

/** Each target pixel has a window of source pixels, stored as the index of the first one and their number. */
function getWindowStart(windows: usize, pixel: i32): i32 {
  return load<i32>(windows + ((<usize>pixel) << 3));
}

function getWindowLength(windows: usize, pixel: i32): i32 {
  return load<i32>(windows + ((<usize>pixel) << 3), 4);
}

function prepareWeights(size: i32, target: i32, windows: usize, weights: usize): void {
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
    store<i32>(windows + ((<usize>pixel) << 3), first);
    store<i32>(windows + ((<usize>pixel) << 3), last - first + 1, 4);
  }
}

/** The number of bytes that `resize` needs at `work`. */
export function measureResize(size: i32, target: i32): i32 {
  return (getStride(size, target) * 4 + 8 + 16 * (1 + 8)) * target + size * 16;
}

/** Writes the image at `source`, `size` pixels a side, to `result` at `target` pixels a side. */
export function resize(source: usize, size: i32, result: usize, target: i32, work: usize): void {
  const stride = getStride(size, target);
  const line = work;
  const scaled = line + <usize>size * 16;
  // A ring of eight row sums is enough because a source row contributes to at most six target rows.
  const sums = scaled + <usize>target * 16;
  const windows = sums + <usize>target * 16 * 8;
  const weights = windows + <usize>target * 8;
  prepareWeights(size, target, windows, weights);
  memory.fill(sums, 0, <usize>target * 16 * 8);

  let firstOpen = 0;
  for (let y = 0; y < size; y++) {
    readLine(source + <usize>(y * size) * 4, size, line);
    scaleLine(line, target, stride, windows, weights, scaled);
    for (let row = firstOpen; row < target && getWindowStart(windows, row) <= y; row++) {
      const position = y - getWindowStart(windows, row);
      const sum = sums + <usize>((row & 7) * target) * 16;
      if (position < getWindowLength(windows, row))
        addLine(scaled, target, load<f32>(weights + ((<usize>(row * stride + position)) << 2)), sum);
    }
    while (firstOpen < target && getWindowStart(windows, firstOpen) + getWindowLength(windows, firstOpen) - 1 <= y) {
      const sum = sums + <usize>((firstOpen & 7) * target) * 16;
      writeLine(sum, target, result + <usize>(firstOpen * target) * 4);
      memory.fill(sum, 0, <usize>target * 16);
      firstOpen++;
    }
  }
}

function readLine(source: usize, size: i32, line: usize): void {
  for (let x = 0; x < size; x++) v128.store(line + ((<usize>x) << 4), readPixel(source + ((<usize>x) << 2)));
}

function scaleLine(line: usize, target: i32, stride: i32, windows: usize, weights: usize, scaled: usize): void {
  const none = f32x4.splat(0);
  for (let x = 0; x < target; x++) {
    let weight = weights + ((<usize>(x * stride)) << 2);
    let pixel = line + ((<usize>getWindowStart(windows, x)) << 4);
    const end = pixel + ((<usize>getWindowLength(windows, x)) << 4);
    let sum = f32x4.splat(0);
    for (; pixel < end; pixel += 16, weight += 4) {
      sum = f32x4.add(sum, f32x4.mul(v128.load(pixel), v128.load32_splat(weight)));
    }
    // Clamped, so that undershoot from the filter's negative lobes doesn't enter the vertical pass.
    v128.store(scaled + ((<usize>x) << 4), f32x4.max(none, sum));
  }
}

function addLine(scaled: usize, target: i32, weight: f32, sum: usize): void {
  const weights = f32x4.splat(weight);
  for (let offset: usize = 0, end = (<usize>target) << 4; offset < end; offset += 16) {
    v128.store(sum + offset, f32x4.add(v128.load(sum + offset), f32x4.mul(v128.load(scaled + offset), weights)));
  }
}

function writeLine(sum: usize, target: i32, result: usize): void {
  for (let x = 0; x < target; x++)
    store<u32>(result + ((<usize>x) << 2), writePixel(v128.load(sum + ((<usize>x) << 4))));
}

// Assigns a palette colour to every pixel. The error is passed on to neighbouring pixels, so that gradients stay
// smooth. Flat areas whose colour is in the palette aren't dithered.
import { toColor, toPoint } from './color-space';
import { distance, findNearest, getPaletteColor, MAX_PALETTE, paletteSize } from './palette-search';

/** Squared distance below which a colour counts as being in the palette. */
const MAX_MATCH_DISTANCE: f32 = 1.5;
/** The share of the error that is passed on. With the whole error, faint noise spreads over flat areas. */
const STRENGTH: f32 = 0.8;

/** Caches the palette colours of flat areas, by a hash of the original colour. */
const CACHE_SIZE = 4096;
const cachedColors = new StaticArray<u32>(CACHE_SIZE);
const cachedIndices = new StaticArray<i16>(CACHE_SIZE);

/** The palette of the file. Colours with transparency come first. */
const fileColors = new StaticArray<u32>(MAX_PALETTE);

export function getFileColors(): usize {
  return changetype<usize>(fileColors);
}

/** The number of bytes that `dither` needs at `work`. */
export function measureDither(width: i32): i32 {
  return (width + 2) * 32;
}

/** Writes a byte for each pixel to `indices` and returns how many colours the file's palette has. */
export function dither(pixels: usize, width: i32, height: i32, indices: usize, work: usize): i32 {
  memory.fill(changetype<usize>(cachedColors), 0, CACHE_SIZE * 4);
  const rowBytes = (<usize>(width + 2)) << 4;
  memory.fill(work, 0, rowBytes * 2);
  const transparent = findNearest(f32x4.splat(0), 0);
  let nearest = transparent;
  // The errors passed to this row and to the next one, with room for one more pixel on either side.
  let rowErrors = work;
  let nextRowErrors = work + rowBytes;
  for (let y = 0; y < height; y++) {
    // Rows alternate between left to right and right to left, because the errors would otherwise drift.
    const step = (y & 1) === 0 ? 1 : -1;
    let error = f32x4.splat(0);
    let x = step > 0 ? 0 : width - 1;
    for (let count = 0; count < width; count++, x += step) {
      const address = pixels + ((<usize>(y * width + x)) << 2);
      const index = indices + <usize>(y * width + x);
      const color = load<u32>(address);
      let match = -1;
      if (color >> 24 === 0) match = transparent;
      else if (
        (count > 0 && load<u32>(address - (step << 2)) === color) ||
        (y > 0 && load<u32>(address - (width << 2)) === color)
      ) {
        match = findMatch(color, nearest);
      }
      if (match >= 0) {
        nearest = match;
        store<u8>(index, <u8>match);
        error = f32x4.splat(0);
        continue;
      }
      const offset = (<usize>x + 1) << 4;
      const wanted = f32x4.add(f32x4.add(toPoint(color), error), v128.load(rowErrors + offset));
      nearest = findNearest(wanted, nearest);
      store<u8>(index, <u8>nearest);
      const share = f32x4.mul(f32x4.sub(wanted, getPaletteColor(nearest)), f32x4.splat(STRENGTH / 16));
      addTo(nextRowErrors + offset - (step << 4), f32x4.mul(share, f32x4.splat(3)));
      addTo(nextRowErrors + offset, f32x4.mul(share, f32x4.splat(5)));
      addTo(nextRowErrors + offset + (step << 4), share);
      error = f32x4.mul(share, f32x4.splat(7));
    }
    const finished = rowErrors;
    rowErrors = nextRowErrors;
    nextRowErrors = finished;
    memory.fill(nextRowErrors, 0, rowBytes);
  }
  return orderPalette(indices, width * height);
}

function addTo(address: usize, value: v128): void {
  v128.store(address, f32x4.add(v128.load(address), value));
}

/** Returns the index of a colour in the palette, or -1 when the palette doesn't contain it. */
function findMatch(color: u32, guess: i32): i32 {
  const slot = ((color * 0x2c1b3c6d) >> 16) & (CACHE_SIZE - 1);
  if (cachedColors[slot] === color) return cachedIndices[slot];
  const found = findNearest(toPoint(color), guess);
  const index = distance < MAX_MATCH_DISTANCE ? found : -1;
  cachedColors[slot] = color;
  cachedIndices[slot] = <i16>index;
  return index;
}

const isUsed = new StaticArray<u8>(MAX_PALETTE);

/** Drops unused colours and puts transparent ones first because a PNG lists alphas only up to the last of them. */
function orderPalette(indices: usize, length: i32): i32 {
  memory.fill(changetype<usize>(isUsed), 0, MAX_PALETTE);
  for (let pixel: usize = 0; pixel < <usize>length; pixel++) isUsed[load<u8>(indices + pixel)] = 1;
  let size = 0;
  for (let pass = 0; pass < 2; pass++) {
    for (let color = 0; color < paletteSize; color++) {
      const word = toColor(getPaletteColor(color));
      // The first pass places the used colours with transparency, the second one the solid colours.
      const solid = word >> 24 === 255;
      if (isUsed[color] === 0 || solid !== (pass === 1)) continue;
      fileColors[size] = word;
      newIndices[color] = <u8>size;
      size++;
    }
  }
  for (let pixel: usize = 0; pixel < <usize>length; pixel++) {
    store<u8>(indices + pixel, newIndices[load<u8>(indices + pixel)]);
  }
  return size;
}

const newIndices = new StaticArray<u8>(MAX_PALETTE);

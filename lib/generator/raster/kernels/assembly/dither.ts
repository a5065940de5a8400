// Assigns a palette colour to every pixel. The error is passed on to neighbouring pixels, so that gradients stay
// smooth. Flat areas whose colour is in the palette aren't dithered.
import { toColor, toPoint } from './color-space';
import { distance, findNearest, getPaletteColor, MAX_PALETTE, paletteSize } from './palette-search';

/** Squared distance below which a colour counts as being in the palette. */
const CLEAN: f32 = 1.5;
/** The share of the error that is passed on. With the whole error, faint noise spreads over flat areas. */
const STRENGTH: f32 = 0.8;

/** Remembers the palette colours of flat areas, by a hash of the original colour. */
const MEMORY = 4096;
const rememberedColors = new StaticArray<u32>(MEMORY);
const rememberedAnswers = new StaticArray<i16>(MEMORY);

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
  memory.fill(changetype<usize>(rememberedColors), 0, MEMORY * 4);
  const rowBytes = (<usize>(width + 2)) << 4;
  memory.fill(work, 0, rowBytes * 2);
  const transparent = findNearest(f32x4.splat(0), 0);
  let nearest = transparent;
  // The errors passed to this row and to the next one, with room for one more pixel on either side.
  let handed = work;
  let below = work + rowBytes;
  for (let y = 0; y < height; y++) {
    // Rows alternate between left to right and right to left, because the errors would otherwise drift.
    const step = (y & 1) === 0 ? 1 : -1;
    let error = f32x4.splat(0);
    let x = step > 0 ? 0 : width - 1;
    for (let count = 0; count < width; count++, x += step) {
      const at = pixels + ((<usize>(y * width + x)) << 2);
      const index = indices + <usize>(y * width + x);
      const color = load<u32>(at);
      let clean = -1;
      if (color >> 24 === 0) clean = transparent;
      else if (
        (count > 0 && load<u32>(at - (step << 2)) === color) ||
        (y > 0 && load<u32>(at - (width << 2)) === color)
      ) {
        clean = findClean(color, nearest);
      }
      if (clean >= 0) {
        nearest = clean;
        store<u8>(index, <u8>clean);
        error = f32x4.splat(0);
        continue;
      }
      const place = (<usize>x + 1) << 4;
      const wanted = f32x4.add(f32x4.add(toPoint(color), error), v128.load(handed + place));
      nearest = findNearest(wanted, nearest);
      store<u8>(index, <u8>nearest);
      const share = f32x4.mul(f32x4.sub(wanted, getPaletteColor(nearest)), f32x4.splat(STRENGTH / 16));
      addTo(below + place - (step << 4), f32x4.mul(share, f32x4.splat(3)));
      addTo(below + place, f32x4.mul(share, f32x4.splat(5)));
      addTo(below + place + (step << 4), share);
      error = f32x4.mul(share, f32x4.splat(7));
    }
    const empty = handed;
    handed = below;
    below = empty;
    memory.fill(below, 0, rowBytes);
  }
  return orderPalette(indices, width * height);
}

function addTo(place: usize, value: v128): void {
  v128.store(place, f32x4.add(v128.load(place), value));
}

/** Returns the index of a colour in the palette, or -1 when the palette doesn't contain it. */
function findClean(color: u32, guess: i32): i32 {
  const slot = ((color * 0x2c1b3c6d) >> 16) & (MEMORY - 1);
  if (rememberedColors[slot] === color) return rememberedAnswers[slot];
  const found = findNearest(toPoint(color), guess);
  const answer = distance < CLEAN ? found : -1;
  rememberedColors[slot] = color;
  rememberedAnswers[slot] = <i16>answer;
  return answer;
}

const places = new StaticArray<u8>(MAX_PALETTE);

/** Drops unused colours and puts transparent ones first because a PNG lists alphas only up to the last of them. */
function orderPalette(indices: usize, length: i32): i32 {
  memory.fill(changetype<usize>(places), 0, MAX_PALETTE);
  for (let at: usize = 0; at < <usize>length; at++) places[load<u8>(indices + at)] = 1;
  let size = 0;
  for (let pass = 0; pass < 2; pass++) {
    for (let color = 0; color < paletteSize; color++) {
      const word = toColor(getPaletteColor(color));
      // The first pass places the used colours with transparency, the second one the solid colours.
      const solid = word >> 24 === 255;
      if (places[color] === 0 || solid !== (pass === 1)) continue;
      fileColors[size] = word;
      newPlaces[color] = <u8>size;
      size++;
    }
  }
  for (let at: usize = 0; at < <usize>length; at++) {
    store<u8>(indices + at, newPlaces[load<u8>(indices + at)]);
  }
  return size;
}

const newPlaces = new StaticArray<u8>(MAX_PALETTE);

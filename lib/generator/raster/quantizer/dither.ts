// Gives every pixel a colour of the palette. What a pixel loses is handed on to its neighbours, so that gradients stay
// smooth; colours that the palette has are left clean.
import { toPoint } from './color-counts';
import { PaletteSearch } from './palette-search';

/** Squared distance below which a colour counts as being in the palette. */
const CLEAN = 1.5;
/** Less than the whole error, or faint noise spreads over flat areas. */
const STRENGTH = 0.8;
/** Remembered colours; a power of two. */
const MEMORY = 4096;

export function ditherPixels(pixels: Uint32Array, width: number, palette: Float32Array): Uint8Array {
  const search = new PaletteSearch(palette);
  const findClean = rememberCleanColors(search);
  const indices = new Uint8Array(pixels.length);
  const point = new Float32Array(4);
  const transparent = search.find(0, 0, 0, 0, 0);
  // What the row hands to the row below, with a pixel of room on either side.
  let handed = new Float32Array((width + 2) * 4);
  let below = new Float32Array((width + 2) * 4);
  let nearest = transparent;
  for (let row = 0; row < pixels.length; row += width) {
    // Rows run in turns to the right and to the left, or the errors drift.
    const step = (row / width) % 2 === 0 ? 1 : -1;
    let x = step > 0 ? 0 : width - 1;
    let [red, green, blue, alpha] = [0, 0, 0, 0];
    for (let count = 0; count < width; count++, x += step) {
      const pixel = pixels[row + x] ?? 0;
      // Only areas of one colour are worth the look.
      const flat = pixel === pixels[row + x - step] || pixel === pixels[row + x - width];
      const clean = pixel >>> 24 === 0 ? transparent : flat ? findClean(pixel) : -1;
      if (clean >= 0) {
        indices[row + x] = nearest = clean;
        red = green = blue = alpha = 0;
        continue;
      }
      toPoint(pixel, point);
      const at = (x + 1) * 4;
      red += (point[0] ?? 0) + (handed[at] ?? 0);
      green += (point[1] ?? 0) + (handed[at + 1] ?? 0);
      blue += (point[2] ?? 0) + (handed[at + 2] ?? 0);
      alpha += (point[3] ?? 0) + (handed[at + 3] ?? 0);
      nearest = search.find(red, green, blue, alpha, nearest);
      indices[row + x] = nearest;
      const color = nearest * 4;
      red = handOn(below, at, step * 4, red - (palette[color] ?? 0));
      green = handOn(below, at + 1, step * 4, green - (palette[color + 1] ?? 0));
      blue = handOn(below, at + 2, step * 4, blue - (palette[color + 2] ?? 0));
      alpha = handOn(below, at + 3, step * 4, alpha - (palette[color + 3] ?? 0));
    }
    [handed, below] = [below, handed];
    below.fill(0);
  }
  return indices;
}

/** Hands an error to the three pixels below and returns the share of the next pixel in the row. */
function handOn(below: Float32Array, at: number, step: number, error: number): number {
  const share = (error * STRENGTH) / 16;
  below[at - step] = (below[at - step] ?? 0) + share * 3;
  below[at] = (below[at] ?? 0) + share * 5;
  below[at + step] = (below[at + step] ?? 0) + share;
  return share * 7;
}

/** Tells which palette colour a pixel's colour is, or -1 when the palette hasn't got it. */
function rememberCleanColors(search: PaletteSearch): (pixel: number) => number {
  const pixels = new Uint32Array(MEMORY);
  const answers = new Int16Array(MEMORY);
  const point = new Float32Array(4);
  let nearest = 0;
  return (pixel) => {
    const slot = (Math.imul(pixel, 0x2c1b3c6d) >>> 16) & (MEMORY - 1);
    if (pixels[slot] === pixel) return answers[slot] ?? -1;
    toPoint(pixel, point);
    nearest = search.find(point[0] ?? 0, point[1] ?? 0, point[2] ?? 0, point[3] ?? 0, nearest);
    const answer = search.distance < CLEAN ? nearest : -1;
    pixels[slot] = pixel;
    answers[slot] = answer;
    return answer;
  };
}

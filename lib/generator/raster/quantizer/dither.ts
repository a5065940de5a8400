// Gives every pixel a colour of the palette. What a pixel loses is handed on to its neighbours, so that gradients stay
// smooth; colours that the palette has are left clean.
import { toPoint } from './color-counts';
import { PaletteSearch } from './palette-search';

/** Squared distance below which a colour counts as being in the palette. */
const CLEAN = 1.5;
/** Less than the whole error, or faint noise spreads over flat areas. */
const STRENGTH = 0.8;

export function ditherPixels(pixels: Uint32Array, width: number, palette: Float32Array): Uint8Array {
  const search = new PaletteSearch(palette);
  const indices = new Uint8Array(pixels.length);
  const color = new Float32Array(4);
  const transparent = search.find(0, 0, 0, 0, 0);
  // One pixel of room on either side.
  let errors = new Float32Array((width + 2) * 4);
  let below = new Float32Array((width + 2) * 4);
  let nearest = 0;
  for (let row = 0; row < pixels.length; row += width) {
    // Rows run in turns to the right and to the left, or the errors drift.
    const forward = (row / width) % 2 === 0;
    const step = forward ? 4 : -4;
    for (let column = 0; column < width; column++) {
      const x = forward ? column : width - 1 - column;
      const pixel = pixels[row + x] ?? 0;
      if (pixel >>> 24 === 0) {
        indices[row + x] = transparent;
        continue;
      }
      toPoint(pixel, color);
      const at = (x + 1) * 4;
      const [red = 0, green = 0, blue = 0, alpha = 0] = color;
      nearest = search.find(red, green, blue, alpha, nearest);
      if (search.distance > CLEAN) {
        nearest = search.find(
          red + (errors[at] ?? 0),
          green + (errors[at + 1] ?? 0),
          blue + (errors[at + 2] ?? 0),
          alpha + (errors[at + 3] ?? 0),
          nearest,
        );
        for (let axis = 0; axis < 4; axis++) {
          const wanted = (color[axis] ?? 0) + (errors[at + axis] ?? 0);
          const error = (wanted - (palette[nearest * 4 + axis] ?? 0)) * STRENGTH;
          errors[at + step + axis] = (errors[at + step + axis] ?? 0) + error * (7 / 16);
          below[at - step + axis] = (below[at - step + axis] ?? 0) + error * (3 / 16);
          below[at + axis] = (below[at + axis] ?? 0) + error * (5 / 16);
          below[at + step + axis] = (below[at + step + axis] ?? 0) + error * (1 / 16);
        }
      }
      indices[row + x] = nearest;
    }
    [errors, below] = [below, errors];
    below.fill(0);
  }
  return indices;
}

// Represents colours as points whose distances match what the eye sees. Alpha is multiplied in, so that faint pixels
// count little, and a difference in green counts more than one in red or blue.
import { spreadColor, writePixel } from './pixel';

const WEIGHTS = f32x4(0.8, 1, 0.6, 1);

/** Converts an RGBA colour, given as a little-endian word, to a point. */
export function toPoint(color: u32): v128 {
  return f32x4.mul(spreadColor(color), WEIGHTS);
}

/** Returns the nearest colour that a file can contain. */
export function toColor(point: v128): u32 {
  return writePixel(f32x4.div(point, WEIGHTS));
}

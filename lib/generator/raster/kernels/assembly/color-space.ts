// Colours as points whose distances match what the eye sees: alpha is multiplied in, so that faint pixels weigh
// little, and a step of green counts more than one of red or blue.
import { spreadColor, writePixel } from './pixel';

const WEIGHTS = f32x4(0.8, 1, 0.6, 1);

/** The point of an RGBA colour, read as a little-endian word. */
export function toPoint(color: u32): v128 {
  return f32x4.mul(spreadColor(color), WEIGHTS);
}

/** The nearest colour that a file can hold. */
export function toColor(point: v128): u32 {
  return writePixel(f32x4.div(point, WEIGHTS));
}

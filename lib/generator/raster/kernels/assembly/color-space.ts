// Colours as points whose distances match what the eye sees: alpha is multiplied in, so that faint pixels weigh
// little, and a step of green counts more than one of red or blue.

const WEIGHTS = f32x4(0.8, 1, 0.6, 1);
const FULL = f32x4(255, 255, 255, 255);

/** The point of an RGBA colour, read as a little-endian word. */
export function toPoint(color: u32): v128 {
  const bytes = i32x4.replace_lane(i32x4.splat(0), 0, color);
  const channels = f32x4.convert_i32x4_u(i32x4.extend_low_i16x8_u(i16x8.extend_low_i8x16_u(bytes)));
  const alpha = f32x4.div(f32x4.splat(f32x4.extract_lane(channels, 3)), FULL);
  return f32x4.mul(f32x4.mul(channels, f32x4.replace_lane(alpha, 3, 1)), WEIGHTS);
}

/** The nearest colour that a file can hold. */
export function toColor(point: v128): u32 {
  const none = f32x4.splat(0);
  const alpha = f32x4.nearest(f32x4.max(none, f32x4.min(FULL, f32x4.splat(f32x4.extract_lane(point, 3)))));
  const solid = f32x4.extract_lane(alpha, 0);
  if (solid === 0) return 0;
  const straight = f32x4.div(f32x4.mul(f32x4.div(point, WEIGHTS), FULL), alpha);
  const channels = f32x4.max(none, f32x4.min(FULL, f32x4.replace_lane(straight, 3, solid)));
  const words = i32x4.trunc_sat_f32x4_u(f32x4.nearest(channels));
  const halves = i16x8.narrow_i32x4_u(words, words);
  return i32x4.extract_lane(i8x16.narrow_i16x8_u(halves, halves), 0);
}

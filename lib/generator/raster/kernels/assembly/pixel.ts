// Pixels in memory are RGBA bytes with alpha apart; sums need them with alpha multiplied in.

/** The pixel at an address as four floats, with alpha multiplied in. */
export function readPixel(address: usize): v128 {
  return spread(v128.load32_zero(address));
}

/** The same of a little-endian RGBA word. */
export function spreadColor(color: u32): v128 {
  return spread(i32x4.replace_lane(i32x4.splat(0), 0, color));
}

function spread(bytes: v128): v128 {
  const pixel = f32x4.convert_i32x4_u(i32x4.extend_low_i16x8_u(i16x8.extend_low_i8x16_u(bytes)));
  const alpha = f32x4.div(f32x4.splat(f32x4.extract_lane(pixel, 3)), f32x4.splat(255));
  return f32x4.mul(pixel, f32x4.replace_lane(alpha, 3, 1));
}

/** The pixel with alpha taken out again, as a little-endian RGBA word. */
export function writePixel(pixel: v128): u32 {
  const none = f32x4.splat(0);
  const most = f32x4.splat(255);
  // Filters give more than full alpha beside an edge, and as much more of each colour.
  const alpha = f32x4.nearest(f32x4.max(none, f32x4.splat(f32x4.extract_lane(pixel, 3))));
  const solid = f32x4.extract_lane(alpha, 0);
  if (solid === 0) return 0;
  const straight = f32x4.replace_lane(f32x4.div(f32x4.mul(pixel, most), alpha), 3, solid);
  const channels = i32x4.trunc_sat_f32x4_u(f32x4.nearest(f32x4.max(none, f32x4.min(most, straight))));
  const words = i16x8.narrow_i32x4_u(channels, channels);
  return i32x4.extract_lane(i8x16.narrow_i16x8_u(words, words), 0);
}

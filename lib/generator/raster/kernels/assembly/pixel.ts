// Converts pixels between RGBA bytes, as stored in memory, and floats with premultiplied alpha, as needed for sums.

/** Reads the pixel at an address as four floats with premultiplied alpha. */
export function readPixel(address: usize): v128 {
  return spread(v128.load32_zero(address));
}

/** Converts a little-endian RGBA word in the same way. */
export function spreadColor(color: u32): v128 {
  return spread(i32x4.replace_lane(i32x4.splat(0), 0, color));
}

function spread(bytes: v128): v128 {
  const pixel = f32x4.convert_i32x4_u(i32x4.extend_low_i16x8_u(i16x8.extend_low_i8x16_u(bytes)));
  const alpha = f32x4.div(f32x4.splat(f32x4.extract_lane(pixel, 3)), f32x4.splat(255));
  return f32x4.mul(pixel, f32x4.replace_lane(alpha, 3, 1));
}

/** Converts a pixel with premultiplied alpha back to a little-endian RGBA word. */
export function writePixel(pixel: v128): u32 {
  const none = f32x4.splat(0);
  const most = f32x4.splat(255);
  // Beside an edge, filters exceed full alpha, and each colour by the same factor.
  const alpha = f32x4.nearest(f32x4.max(none, f32x4.splat(f32x4.extract_lane(pixel, 3))));
  const solid = f32x4.extract_lane(alpha, 0);
  if (solid === 0) return 0;
  const straight = f32x4.replace_lane(f32x4.div(f32x4.mul(pixel, most), alpha), 3, solid);
  const channels = i32x4.trunc_sat_f32x4_u(f32x4.nearest(f32x4.max(none, f32x4.min(most, straight))));
  const words = i16x8.narrow_i32x4_u(channels, channels);
  return i32x4.extract_lane(i8x16.narrow_i16x8_u(words, words), 0);
}

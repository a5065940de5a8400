// Writes pixels as the rows of a PNG file. Each row begins with a byte that specifies its filter.

const FILTER_NONE = 0;
const FILTER_SUB = 1;
const FILTER_UP = 2;

/**
 * Writes RGBA rows. Each contains the bytes unchanged, or their differences from the pixel before or above, whichever
 * gives the smallest numbers. Writes up to 16 bytes past the last row.
 */
export function writeRgbaRows(pixels: usize, width: i32, height: i32, rows: usize): void {
  const length = (<usize>width) << 2;
  for (let y = 0; y < height; y++, pixels += length, rows += length + 1) {
    const filter = chooseFilter(pixels, length, y === 0);
    store<u8>(rows, <u8>filter);
    for (let offset: usize = 0; offset < length; offset += 16) {
      const bytes = v128.load(pixels + offset);
      const reference =
        filter === FILTER_SUB
          ? loadBefore(pixels, offset)
          : filter === FILTER_UP
            ? v128.load(pixels - length + offset)
            : i8x16.splat(0);
      v128.store(rows + 1 + offset, i8x16.sub(bytes, reference));
    }
  }
}

function chooseFilter(pixels: usize, length: usize, isFirst: bool): i32 {
  let plain = i32x4.splat(0);
  let before = i32x4.splat(0);
  let above = i32x4.splat(0);
  for (let offset: usize = 0; offset < length; offset += 16) {
    const bytes = v128.load(pixels + offset);
    plain = addSizes(plain, bytes);
    before = addSizes(before, i8x16.sub(bytes, loadBefore(pixels, offset)));
    if (!isFirst) above = addSizes(above, i8x16.sub(bytes, v128.load(pixels - length + offset)));
  }
  const plainSum = addLanes(plain);
  const beforeSum = addLanes(before);
  const aboveSum = isFirst ? i32.MAX_VALUE : addLanes(above);
  if (plainSum <= beforeSum && plainSum <= aboveSum) return FILTER_NONE;
  return beforeSum <= aboveSum ? FILTER_SUB : FILTER_UP;
}

/** Loads the bytes one pixel earlier. Before the first pixel, they are 0. */
function loadBefore(row: usize, offset: usize): v128 {
  if (offset > 0) return v128.load(row + offset - 4);
  return v128.shuffle<i32>(i32x4.splat(0), v128.load(row), 0, 4, 5, 6);
}

/** Adds up the distances of bytes from 0. Bytes wrap around, so 255 is as near as 1. */
function addSizes(sums: v128, bytes: v128): v128 {
  const pairs = i16x8.extadd_pairwise_i8x16_u(i8x16.abs(bytes));
  return i32x4.add(sums, i32x4.extadd_pairwise_i16x8_u(pairs));
}

function addLanes(sums: v128): i32 {
  return (
    i32x4.extract_lane(sums, 0) +
    i32x4.extract_lane(sums, 1) +
    i32x4.extract_lane(sums, 2) +
    i32x4.extract_lane(sums, 3)
  );
}

/** Writes the image over white as unfiltered RGB rows. */
export function writeOpaqueRows(pixels: usize, width: i32, height: i32, rows: usize): void {
  for (let y = 0; y < height; y++) {
    store<u8>(rows++, FILTER_NONE);
    for (let x = 0; x < width; x++, pixels += 4, rows += 3) {
      const color = load<u32>(pixels);
      const alpha = color >> 24;
      const white = 255 * (255 - alpha) + 127;
      store<u8>(rows, <u8>(((color & 255) * alpha + white) / 255));
      store<u8>(rows, <u8>((((color >> 8) & 255) * alpha + white) / 255), 1);
      store<u8>(rows, <u8>((((color >> 16) & 255) * alpha + white) / 255), 2);
    }
  }
}

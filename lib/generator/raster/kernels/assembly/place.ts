// Draws an image at a position on an empty canvas, with the same result as a canvas of the browser. Positions between
// pixels are interpolated from the four pixels around them, and partly covered pixels become partly transparent.
import { readPixel, writePixel } from './pixel';

/** The position and size on the canvas can be fractions of pixels. */
export function place(
  source: usize,
  sourceWidth: i32,
  sourceHeight: i32,
  result: usize,
  width: i32,
  height: i32,
  left: f32,
  top: f32,
  placedWidth: f32,
  placedHeight: f32,
): void {
  const stepX = <f32>sourceWidth / placedWidth;
  const stepY = <f32>sourceHeight / placedHeight;
  for (let y = 0; y < height; y++) {
    const coverY = cover(y, top, placedHeight);
    for (let x = 0; x < width; x++, result += 4) {
      const covered = coverY * cover(x, left, placedWidth);
      if (covered <= 0) {
        store<u32>(result, 0);
        continue;
      }
      const sourceX = (<f32>x + 0.5 - left) * stepX - 0.5;
      const sourceY = (<f32>y + 0.5 - top) * stepY - 0.5;
      const x0 = Mathf.floor(sourceX);
      const y0 = Mathf.floor(sourceY);
      const rows = blend(
        readAcross(source, sourceWidth, sourceHeight, <i32>x0, <i32>y0, sourceX - x0),
        readAcross(source, sourceWidth, sourceHeight, <i32>x0, <i32>y0 + 1, sourceX - x0),
        sourceY - y0,
      );
      store<u32>(result, writePixel(f32x4.mul(rows, f32x4.splat(covered))));
    }
  }
}

/** Returns the share of a pixel between `start` and `start + length`. */
function cover(pixel: i32, start: f32, length: f32): f32 {
  return max<f32>(0, min<f32>(<f32>pixel + 1, start + length) - max<f32>(<f32>pixel, start));
}

function blend(first: v128, second: v128, share: f32): v128 {
  return f32x4.add(first, f32x4.mul(f32x4.sub(second, first), f32x4.splat(share)));
}

function readAcross(source: usize, width: i32, height: i32, x: i32, y: i32, share: f32): v128 {
  const row = source + ((<usize>(max(0, min(height - 1, y)) * width)) << 2);
  const first = readPixel(row + ((<usize>max(0, min(width - 1, x))) << 2));
  return blend(first, readPixel(row + ((<usize>max(0, min(width - 1, x + 1))) << 2)), share);
}

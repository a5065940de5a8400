import type { PixelImage } from './recipes';
import type { PixelBounds } from './types';

/** Returns the smallest rectangle with all pixels whose alpha isn't 0, or null when there are none. */
export function findAlphaBounds({ data, width, height }: PixelImage): PixelBounds | null {
  const isEmpty = (x: number, y: number) => data[(y * width + x) * 4 + 3] === 0;
  const isRowEmpty = (y: number) => {
    for (let x = 0; x < width; x++) if (!isEmpty(x, y)) return false;
    return true;
  };
  let top = 0;
  while (top < height && isRowEmpty(top)) top++;
  if (top === height) return null;
  let bottom = height - 1;
  while (isRowEmpty(bottom)) bottom--;
  const isColumnEmpty = (x: number) => {
    for (let y = top; y <= bottom; y++) if (!isEmpty(x, y)) return false;
    return true;
  };
  let left = 0;
  while (isColumnEmpty(left)) left++;
  let right = width - 1;
  while (isColumnEmpty(right)) right--;
  return { left, top, width: right - left + 1, height: bottom - top + 1 };
}

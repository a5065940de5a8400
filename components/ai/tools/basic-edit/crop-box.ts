/** The square that a crop keeps, in image pixels. The values are fractional during a drag. */
import type { Size } from '@/lib/generator/raster/recipes';
import type { Point } from '@/lib/image-tools/magic-eraser';
import type { Square } from '@/lib/image-tools/strip-image';

export type BasicEditCropBox = Square;

const CORNERS = ['nw', 'ne', 'sw', 'se'] as const;
export type CropHandle = (typeof CORNERS)[number] | 'n' | 's' | 'w' | 'e' | 'move';

/**
 * In image pixels. It wins over the image's bounds, so in a smaller image the box reaches past the
 * edges.
 */
export const MIN_CROP_SIDE = 50;
/**
 * In screen pixels, for scales of 1 and above.
 */
const TOLERANCE = 12;

const CURSORS: Readonly<Record<CropHandle, string>> = {
  nw: 'nwse-resize',
  se: 'nwse-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  n: 'ns-resize',
  s: 'ns-resize',
  w: 'ew-resize',
  e: 'ew-resize',
  move: 'move',
};

export const getCropCursor = (handle: CropHandle | null): string => (handle ? CURSORS[handle] : 'crosshair');

/** Returns a centred box that covers most of the image. */
export function createCropBox({ width, height }: Size): BasicEditCropBox {
  const size = Math.max(MIN_CROP_SIDE, Math.floor(0.8 * Math.min(width, height)));
  return { x: Math.floor((width - size) / 2), y: Math.floor((height - size) / 2), size };
}

/** `scale` is image pixels per screen pixel. On a scaled-down image, handles reach further, to stay easy to hit. */
export function hitTestCropHandle({ x, y, size }: BasicEditCropBox, point: Point, scale = 1): CropHandle | null {
  // At scale 4, this is 48 image pixels, which still looks like 12 on the screen.
  const reach = TOLERANCE * Math.max(1, scale);
  const [left, right] = [Math.abs(point.x - x) < reach, Math.abs(point.x - x - size) < reach];
  const [top, bottom] = [Math.abs(point.y - y) < reach, Math.abs(point.y - y - size) < reach];
  const isWithinWidth = point.x > x && point.x < x + size;
  const isWithinHeight = point.y > y && point.y < y + size;
  // The order matters, as a point near a corner can match a corner, an edge and the inside at
  // once. The first hit wins.
  const hits: readonly [CropHandle, boolean][] = [
    ['nw', left && top],
    ['ne', right && top],
    ['sw', left && bottom],
    ['se', right && bottom],
    ['n', top && isWithinWidth],
    ['s', bottom && isWithinWidth],
    ['w', left && isWithinHeight],
    ['e', right && isWithinHeight],
    ['move', isWithinWidth && isWithinHeight],
  ];
  return hits.find(([, isHit]) => isHit)?.[0] ?? null;
}

/** Returns the box after the pointer has moved by (dx, dy) since the press. */
export function dragCropBox(
  box: BasicEditCropBox,
  handle: CropHandle,
  { x: dx, y: dy }: Point,
  canvas: Size,
): BasicEditCropBox {
  if (handle === 'move') {
    // The lower limit is applied last, so a box larger than the image ends up at 0 and not at a
    // negative position.
    return {
      x: Math.max(0, Math.min(box.x + dx, canvas.width - box.size)),
      y: Math.max(0, Math.min(box.y + dy, canvas.height - box.size)),
      size: box.size,
    };
  }
  // Positive when the pointer moves away from the box. Corners follow the larger movement, which
  // keeps the box square: `se` by (30, 10) grows it by 30.
  const growth = {
    se: Math.max(dx, dy),
    nw: Math.max(-dx, -dy),
    ne: Math.max(dx, -dy),
    sw: Math.max(-dx, dy),
    n: -dy,
    s: dy,
    e: dx,
    w: -dx,
  }[handle];
  const size = Math.max(MIN_CROP_SIDE, box.size + growth);
  // Taken from the limited size, so the box doesn't slide on once it has reached its minimum. For
  // `nw` by (-20, -5), the size becomes 220 and the shift -20: x goes from 100 to 80, and the
  // right edge stays at 300.
  const shift = box.size - size;
  // The handles `n` and `w` move both coordinates, so the bottom right corner stays. With `s` and
  // `e`, the top left one does.
  const movesLeft = handle === 'nw' || handle === 'n' || handle === 'w' || handle === 'sw';
  const movesUp = handle === 'nw' || handle === 'n' || handle === 'w' || handle === 'ne';
  return keepInside({ x: box.x + (movesLeft ? shift : 0), y: box.y + (movesUp ? shift : 0), size }, canvas);
}

function keepInside({ x, y, size }: BasicEditCropBox, { width, height }: Size): BasicEditCropBox {
  let side = size + Math.min(0, x) + Math.min(0, y);
  const [left, top] = [Math.max(0, x), Math.max(0, y)];
  // Limits the right and bottom edges: in an image of 1000 × 600, a side of 1199 at (100, 100)
  // becomes min(900, 500) = 500.
  side = Math.min(side, width - left, height - top);
  return { x: left, y: top, size: Math.max(MIN_CROP_SIDE, side) };
}

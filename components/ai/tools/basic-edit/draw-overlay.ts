/** Draws guides over the image, which never become part of it. Lines and handles are measured in screen pixels. */
import type { Point } from '@/lib/image-tools/magic-eraser';
import type { BasicEditCropBox } from './crop-box';

/**
 * The wand has no shape here because it works from a single click.
 */
export type EraserSelection =
  | { readonly tool: 'rectangle'; readonly start: Point; readonly end: Point }
  | { readonly tool: 'lasso'; readonly points: readonly Point[] };

interface Frame {
  readonly width: number;
  readonly height: number;
}

const HANDLE_RADIUS = 6;

/** All measures are in screen pixels. */
export function drawCropOverlay(
  context: CanvasRenderingContext2D,
  { x, y, size }: BasicEditCropBox,
  image: Frame,
): void {
  // With the even-odd rule, a point inside the crop lies in both rectangles and stays clear, while
  // a point outside lies in one and is darkened.
  const outsideCrop = new Path2D();
  outsideCrop.rect(0, 0, image.width, image.height);
  outsideCrop.rect(x, y, size, size);
  context.save();
  context.beginPath();
  context.rect(0, 0, image.width, image.height);
  // Without the clip, a part of the box beyond the image would lie in one rectangle only and be
  // darkened as well.
  context.clip();
  context.fillStyle = 'rgba(0, 0, 0, 0.6)';
  context.fill(outsideCrop, 'evenodd');
  // Lifts the clip again, which would otherwise cut off handles at the image's edges.
  context.restore();

  context.lineWidth = 1;
  context.strokeStyle = 'rgba(255, 255, 255, 0.4)';
  context.beginPath();
  // Two lines in each direction divide the box into nine fields: at 100 and 200 for a side of 300.
  for (const third of [size / 3, (2 * size) / 3]) {
    context.moveTo(x + third, y);
    context.lineTo(x + third, y + size);
    context.moveTo(x, y + third);
    context.lineTo(x + size, y + third);
  }
  context.stroke();

  context.lineWidth = 2;
  context.strokeStyle = 'white';
  context.strokeRect(x, y, size, size);
  drawHandles(context, { x, y, size });
}

function drawHandles(context: CanvasRenderingContext2D, { x, y, size }: BasicEditCropBox): void {
  context.lineWidth = 1;
  context.fillStyle = 'white';
  context.strokeStyle = 'rgba(0, 0, 0, 0.5)';
  for (const relativeY of [0, 0.5, 1]) {
    for (const relativeX of [0, 0.5, 1]) {
      // Leaves out the centre, since the box can be moved from anywhere inside. Eight handles
      // remain.
      if (relativeY === 0.5 && relativeX === 0.5) continue;
      context.beginPath();
      context.arc(x + relativeX * size, y + relativeY * size, HANDLE_RADIUS, 0, 2 * Math.PI);
      context.fill();
      context.stroke();
    }
  }
}

/** Points are in image pixels. `scale` is the number of image pixels per screen pixel. */
export function drawSelection(context: CanvasRenderingContext2D, selection: EraserSelection, scale: number): void {
  const points = getOutline(selection);
  // A lasso has a single point until the pointer first moves.
  if (points.length < 2) return;
  context.beginPath();
  // On an empty path, the first `lineTo` only sets the starting point, so no `moveTo` is needed.
  for (const { x, y } of points) context.lineTo(x / scale, y / scale);
  context.closePath();
  context.fillStyle = 'rgba(255, 107, 107, 0.2)';
  context.fill();
  context.setLineDash([5, 5]);
  context.lineWidth = 2;
  context.strokeStyle = '#ff6b6b';
  context.stroke();
  // The dash pattern belongs to the context and would carry over to later lines.
  context.setLineDash([]);
}

function getOutline(selection: EraserSelection): readonly Point[] {
  if (selection.tool === 'lasso') return selection.points;
  const { start, end } = selection;
  // Goes round the corners in order, whichever way the rectangle was dragged.
  return [start, { x: end.x, y: start.y }, end, { x: start.x, y: end.y }];
}

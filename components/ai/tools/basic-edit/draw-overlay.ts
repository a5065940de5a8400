/** Draws guides over the image, which never become part of it. Lines and handles are measured in screen pixels. */
import type { Point } from '@/lib/image-tools/magic-eraser';
import type { BasicEditCropBox } from './crop-box';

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
  const around = new Path2D();
  around.rect(0, 0, image.width, image.height);
  around.rect(x, y, size, size);
  context.save();
  context.beginPath();
  context.rect(0, 0, image.width, image.height);
  context.clip();
  context.fillStyle = 'rgba(0, 0, 0, 0.6)';
  context.fill(around, 'evenodd');
  context.restore();

  context.lineWidth = 1;
  context.strokeStyle = 'rgba(255, 255, 255, 0.4)';
  context.beginPath();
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
  for (const down of [0, 0.5, 1]) {
    for (const across of [0, 0.5, 1]) {
      if (down === 0.5 && across === 0.5) continue;
      context.beginPath();
      context.arc(x + across * size, y + down * size, HANDLE_RADIUS, 0, 2 * Math.PI);
      context.fill();
      context.stroke();
    }
  }
}

/** Points are in image pixels. `scale` is the number of image pixels per screen pixel. */
export function drawSelection(context: CanvasRenderingContext2D, selection: EraserSelection, scale: number): void {
  const points = getOutline(selection);
  if (points.length < 2) return;
  context.beginPath();
  for (const { x, y } of points) context.lineTo(x / scale, y / scale);
  context.closePath();
  context.fillStyle = 'rgba(255, 107, 107, 0.2)';
  context.fill();
  context.setLineDash([5, 5]);
  context.lineWidth = 2;
  context.strokeStyle = '#ff6b6b';
  context.stroke();
  context.setLineDash([]);
}

function getOutline(selection: EraserSelection): readonly Point[] {
  if (selection.tool === 'lasso') return selection.points;
  const { start, end } = selection;
  return [start, { x: end.x, y: start.y }, end, { x: start.x, y: end.y }];
}

// Draws a long shadow as one image. A hundred masked elements would keep the page engine busy for a second.
import type { ProcessingOptions } from '../processing-options';
import { getShapePath } from '../shapes';
import { drawFitted, measurePicture, type Picture } from './fitted-picture';
import { getLongShadowCopies } from './shadows';

/** The shadow on a canvas of its own, not yet clipped to any layer. */
export function drawLongShadow(picture: Picture, options: ProcessingOptions, size: number): OffscreenCanvas {
  const trail = createContext(size);
  paintLongShadow(trail, picture, options, size);
  return trail.canvas;
}

/** Paints the shadow that falls on a drawing of `size` over the whole of a canvas, which may be smaller. */
export function paintLongShadow(
  trail: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  picture: Picture,
  options: ProcessingOptions,
  size: number,
): void {
  const copies = getLongShadowCopies(options, size);
  const pixels = trail.canvas.width;
  // A canvas would be copied for each use.
  const silhouette = drawSilhouette(picture, options, pixels, `rgb(${copies[0]?.rgb})`).transferToImageBitmap();
  const startX = (pixels - silhouette.width) / 2 + (options.iconOffset.x / 100) * pixels;
  const startY = (pixels - silhouette.height) / 2 + (options.iconOffset.y / 100) * pixels;
  // At whole pixels: nobody sees the difference in a trail, and it takes a fifth of the time.
  trail.imageSmoothingEnabled = false;
  for (const { x, y, alpha } of copies) {
    trail.globalAlpha = alpha;
    trail.drawImage(silhouette, startX + (x * pixels) / size, startY + (y * pixels) / size);
  }
  silhouette.close();
}

/** The icon scaled, turned and in its shape, all in one colour, on a canvas that just holds it. */
function drawSilhouette(
  picture: Picture,
  { iconScale, iconRotation, iconShape, iconBorderRadius }: ProcessingOptions,
  size: number,
  color: string,
): OffscreenCanvas {
  const angle = (iconRotation * Math.PI) / 180;
  const [across, along] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const natural = measurePicture(picture);
  const fit = (size * iconScale) / 100 / Math.max(natural.width, natural.height);
  const width = 2 * Math.ceil((fit * (natural.width * across + natural.height * along)) / 2 + 1);
  const height = 2 * Math.ceil((fit * (natural.width * along + natural.height * across)) / 2 + 1);
  const context = createContext(width, height);
  context.translate(width / 2, height / 2);
  context.scale(iconScale / 100, iconScale / 100);
  context.rotate(angle);
  context.translate(-size / 2, -size / 2);
  const outline = new Path2D();
  outline.addPath(new Path2D(getShapePath(iconShape, iconBorderRadius)), new DOMMatrix().scale(size));
  drawFitted(context, picture, size);
  // Not by clipping: canvases of workers clip without smooth edges.
  context.globalCompositeOperation = 'destination-in';
  context.fill(outline);
  context.globalCompositeOperation = 'source-in';
  context.fillStyle = color;
  context.fillRect(0, 0, size, size);
  return context.canvas;
}

function createContext(width: number, height = width): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  return context;
}

// Draws a long shadow as one image. A hundred masked elements would keep the page engine busy for a second.
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { loadPicture } from '@/lib/utils/image/load-picture';
import type { ProcessingOptions } from '../processing-options';
import { findAlphaBounds } from '../raster/alpha-bounds';
import { getShapePath } from '../shapes';
import { drawFitted } from './fitted-picture';
import { getLongShadowCopies } from './shadows';

/** A data URL of the shadow, not yet clipped to any layer; nothing when the style has none. */
export async function drawLongShadow(
  source: string,
  options: ProcessingOptions,
  size: number,
): Promise<string | undefined> {
  if (getLongShadowCopies(options, size).length === 0) return undefined;
  const trail = paintLongShadow(await loadPicture(source, 'Failed to load image'), options, size);
  return readAsDataUrl(await trail.convertToBlob());
}

/** The shadow as it falls on a canvas of `size`, painted on one of `pixels`. */
export function paintLongShadow(
  picture: HTMLImageElement,
  options: ProcessingOptions,
  size: number,
  pixels = size,
): OffscreenCanvas {
  const copies = getLongShadowCopies(options, size);
  const trail = createContext(pixels);
  const silhouette = drawSilhouette(picture, options, pixels, `rgb(${copies[0]?.rgb})`);
  const side = silhouette.canvas.width;
  const bounds = findAlphaBounds(silhouette.getImageData(0, 0, side, side));
  if (bounds) {
    const { left, top, width, height } = bounds;
    const startX = left + (pixels - side) / 2 + (options.iconOffset.x / 100) * pixels;
    const startY = top + (pixels - side) / 2 + (options.iconOffset.y / 100) * pixels;
    const unit = pixels / size;
    for (const { x, y, alpha } of copies) {
      trail.globalAlpha = alpha;
      const at = [startX + x * unit, startY + y * unit, width, height] as const;
      trail.drawImage(silhouette.canvas, left, top, width, height, ...at);
    }
  }
  return trail.canvas;
}

/** The icon scaled, turned and in its shape, all in one colour, in the middle of a canvas that holds it whole. */
function drawSilhouette(picture: HTMLImageElement, options: ProcessingOptions, size: number, color: string) {
  const { iconScale, iconRotation, iconShape, iconBorderRadius } = options;
  // Room for the corners, whichever way it is turned.
  const side = 2 * Math.ceil((size * iconScale * Math.SQRT1_2) / 100 + 1);
  const context = createContext(side);
  context.translate(side / 2, side / 2);
  context.scale(iconScale / 100, iconScale / 100);
  context.rotate((iconRotation * Math.PI) / 180);
  context.translate(-size / 2, -size / 2);
  const outline = new Path2D();
  outline.addPath(new Path2D(getShapePath(iconShape, iconBorderRadius)), new DOMMatrix().scale(size));
  context.clip(outline);
  drawFitted(context, picture, size);
  context.globalCompositeOperation = 'source-in';
  context.fillStyle = color;
  context.fillRect(0, 0, size, size);
  return context;
}

function createContext(size: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  return context;
}

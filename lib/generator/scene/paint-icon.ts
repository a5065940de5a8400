// Paints a styled icon in a worker. Only pages can draw markup, so they send along what it is needed for.
import { paintGlassImages } from '../apple-icon/glass-images';
import type { ProcessingOptions } from '../processing-options';
import { createGlass, createIconScene } from './icon-scene';
import { drawLongShadow } from './long-shadow-image';
import { isPlain, type PaintedScene, paintElement } from './paint-scene';
import { hasLongShadow } from './shadows';

type Context = OffscreenCanvasRenderingContext2D;

export interface IconToPaint {
  readonly size: number;
  readonly style: ProcessingOptions;
  readonly picture: ImageBitmap;
  /** The boxes without pictures, in stripes from top to bottom. */
  readonly layers: readonly ImageBitmap[];
  /** What the CSS backgrounds of the other boxes look like, by their texts. */
  readonly backgrounds: ReadonlyMap<string, ImageBitmap>;
}

export function paintIcon({ size, style, picture, layers, backgrounds }: IconToPaint): Context {
  const hasGlass = style.liquidGlass.enabled;
  const { clipPaths, elements } = createIconScene(style, size, hasGlass);
  const context = createContext(size);
  let top = 0;
  for (const stripe of layers) {
    context.drawImage(stripe, 0, top);
    top += stripe.height;
  }
  const scene: PaintedScene = {
    size,
    clipPaths,
    pictures: {
      source: picture,
      ...(hasGlass && { glass: paintGlass(picture, style, size, backgrounds) }),
      ...(hasLongShadow(style) && { 'long-shadow': drawLongShadow(picture, style, size) }),
    },
    backgrounds,
  };
  for (const element of elements) if (!isPlain(element)) paintElement(context, element, scene);
  return context;
}

/** All of the glass is blurred: with more pixels it takes four times as long and looks the same. */
const MAX_GLASS = 512;

function paintGlass(
  picture: ImageBitmap,
  style: ProcessingOptions,
  size: number,
  backgrounds: IconToPaint['backgrounds'],
): OffscreenCanvas {
  const side = Math.min(size, MAX_GLASS);
  const context = createContext(side);
  paintElement(context, createGlass(side, style.liquidGlass.intensity), {
    size: side,
    clipPaths: [],
    pictures: paintGlassImages(picture, style, side, size),
    backgrounds,
  });
  return context.canvas;
}

function createContext(size: number): Context {
  const context = new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  return context;
}

// Has icons painted by the workers. The page only draws what needs its engine, in pieces that never hold it up for long.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { loadPicture } from '@/lib/utils/image/load-picture';
import type { ProcessingOptions } from '../processing-options';
import { createIconScene } from '../scene/icon-scene';
import { writeSceneMarkup } from '../scene/markup';
import type { IconToPaint } from '../scene/paint-icon';
import { isPlain, listBackgrounds } from '../scene/paint-scene';
import type { IconScene, SceneElement } from '../scene/types';
import { pool } from './icon-raster';
import type { GlassFiles, PixelImage } from './recipes';

/** Drawn in a few milliseconds. */
const STRIPE_PIXELS = 1024 * 1024;

/** Backgrounds are smooth gradients: the painter enlarges them. */
const BACKGROUND_SIDE = 256;
const backgrounds = new BoundedCache<Promise<ImageBitmap>>({ maxEntries: 32, maxBytes: 16_777_216, ttlMs: 60_000 });

let lastId = 0;

export async function paintIconPixels(
  picture: ImageBitmap,
  style: ProcessingOptions,
  size: number,
): Promise<PixelImage> {
  return run(await prepareIcon(picture, style, size), 'pixels');
}

/** The images that the glass overlay is made of, as data URLs. */
export async function paintGlassFiles(
  picture: ImageBitmap,
  style: ProcessingOptions,
  size: number,
): Promise<GlassFiles> {
  return run({ size, style, picture: await copy(picture), layers: [], backgrounds: new Map() }, 'glass');
}

function run<Output extends 'pixels' | 'glass'>(icon: IconToPaint, output: Output) {
  return pool.run({ pixels: icon.size * icon.size }, { key: `paint-${++lastId}`, step: 'paint', icon }, output);
}

async function prepareIcon(picture: ImageBitmap, style: ProcessingOptions, size: number): Promise<IconToPaint> {
  const { clipPaths, elements } = createIconScene(style, size, style.liquidGlass.enabled);
  const plain = elements.filter(isPlain);
  const painted = elements.filter((element) => !isPlain(element));
  const [layers, ...drawnBackgrounds] = await Promise.all([
    plain.length > 0 ? drawStripes(await loadMarkup({ clipPaths, elements: plain }, size), size) : [],
    ...listBackgrounds(painted).map(async (text) => [text, await copy(await drawBackground(text))] as const),
  ]);
  return { size, style, picture: await copy(picture), layers, backgrounds: new Map(drawnBackgrounds) };
}

/** For a worker, which gets it for good. Copies share their pixels. */
const copy = (picture: ImageBitmap) => createImageBitmap(picture);

async function drawStripes(image: HTMLImageElement, size: number): Promise<ImageBitmap[]> {
  const height = Math.max(1, Math.floor(STRIPE_PIXELS / size));
  const stripes: ImageBitmap[] = [];
  for (let top = 0; top < size; top += height) {
    // Between two of them the page gets a moment for everything else.
    if (top > 0) await new Promise((resolve) => setTimeout(resolve));
    stripes.push(drawPart(image, size, top, Math.min(height, size - top)));
  }
  return stripes;
}

function drawBackground(background: string): Promise<ImageBitmap> {
  const known = backgrounds.get(background);
  if (known) return known;
  const box: SceneElement = {
    key: background,
    kind: 'box',
    style: { position: 'absolute', inset: '0', background },
    children: [],
  };
  const drawn = loadMarkup({ clipPaths: [], elements: [box] }, BACKGROUND_SIDE).then((image) =>
    drawPart(image, BACKGROUND_SIDE, 0, BACKGROUND_SIDE),
  );
  backgrounds.set(background, drawn, 4 * BACKGROUND_SIDE * BACKGROUND_SIDE);
  drawn.catch(() => backgrounds.delete(background));
  return drawn;
}

/** What the page engine makes of boxes without pictures. */
function loadMarkup(scene: IconScene, size: number): Promise<HTMLImageElement> {
  const markup = writeSceneMarkup(scene, size);
  return loadPicture(`data:image/svg+xml;base64,${btoa(markup)}`, 'Failed to load SVG image');
}

function drawPart(image: HTMLImageElement, size: number, top: number, height: number): ImageBitmap {
  const context = new OffscreenCanvas(size, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  context.drawImage(image, 0, -top, size, size);
  return context.canvas.transferToImageBitmap();
}

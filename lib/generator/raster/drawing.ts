// Draws scenes. All sizes up to 1024 pixels are scaled from one drawing, so each is drawn once and kept for a while.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { paintGlassImages } from '../apple-icon/masks';
import type { ProcessingOptions } from '../processing-options';
import { pickDrawnOptions } from '../render-keys';
import { getDrawnStyle } from '../scene/drawn-style';
import { createIconScene } from '../scene/icon-scene';
import { drawLongShadow } from '../scene/long-shadow-image';
import { writeSceneMarkup } from '../scene/markup';
import { isPlain, listBackgrounds, type PaintedScene, paintElement } from '../scene/paint-scene';
import { hasLongShadow } from '../scene/shadows';
import type { IconScene, SceneElement } from '../scene/types';
import { LARGE_PIXELS } from './recipes';
import { getSourcePicture, identifySource, type Source } from './source-pictures';
import type { IconRaster } from './types';
import type { DrawingSource } from './worker-pool';

type Context = OffscreenCanvasRenderingContext2D;

export interface Drawing extends DrawingSource {
  /** The rasters made from it, by what was asked for. */
  readonly rasters: Map<string, IconRaster>;
}

const drawings = new BoundedCache<Promise<Drawing>>({ maxEntries: 8, maxBytes: 134_217_728, ttlMs: 60_000 });

let lastId = 0;

/** The scene of a style at `size` pixels. Equal requests share one drawing. */
export function drawIcon(source: string, options: ProcessingOptions, size: number): Promise<Drawing> {
  const identified = identifySource(source);
  const style = getDrawnStyle(options);
  const key = `${identified.id}:${size}:${JSON.stringify(pickDrawnOptions(style))}`;
  const known = drawings.get(key);
  if (known) return known;
  const draw = () => drawInTurn(() => drawScene(identified, style, size));
  const drawing = draw().then((context): Drawing => {
    const take = size * size > LARGE_PIXELS ? giveBitmaps(context, draw) : givePixels(context);
    return { id: ++lastId, width: size, height: size, take, rasters: new Map() };
  });
  drawings.set(key, drawing, size * size * 4);
  drawing.catch(() => drawings.delete(key));
  return drawing;
}

let lastTurn: Promise<unknown> = Promise.resolve();

/** Drawing keeps the page busy: between two scenes it gets a moment for everything else. */
function drawInTurn(draw: () => Promise<Context>): Promise<Context> {
  const turn = lastTurn.then(draw);
  lastTurn = turn.catch(() => {}).then(() => new Promise((resolve) => setTimeout(resolve)));
  return turn;
}

function givePixels(context: Context): Drawing['take'] {
  const { width, height } = context.canvas;
  // Not as ImageData: the engine would copy its pixels once more on each side.
  return () => ({ width, height, data: context.getImageData(0, 0, width, height).data });
}

/** A copy would hold up the page as long as the drawing itself, and is hardly ever needed: then it is drawn anew. */
function giveBitmaps(context: Context, draw: () => Promise<Context>): Drawing['take'] {
  const takeFrom = ({ canvas }: Context) => {
    try {
      return canvas.transferToImageBitmap();
    } catch {
      // The page engine gives no pixels of a canvas beyond its limits.
      throw new Error('Failed to create blob');
    }
  };
  let first: ImageBitmap | null = takeFrom(context);
  return async () => {
    const bitmap = first;
    first = null;
    return bitmap ?? takeFrom(await draw());
  };
}

async function drawScene(source: Source, options: ProcessingOptions, size: number): Promise<Context> {
  const picture = await getSourcePicture(source, size * Math.max(1, options.iconScale / 100));
  const hasGlass = options.liquidGlass.enabled;
  const { clipPaths, elements } = createIconScene(options, size, hasGlass);
  const plain = elements.filter(isPlain);
  const painted = elements.filter((element) => !isPlain(element));
  const [layers, ...backgrounds] = await Promise.all([
    plain.length > 0 && loadMarkup({ clipPaths, elements: plain }, size),
    ...listBackgrounds(painted).map(async (background) => {
      const style = { position: 'absolute', inset: '0', background } as const;
      const box: SceneElement = { key: background, kind: 'box', style, children: [] };
      return [background, await loadMarkup({ clipPaths: [], elements: [box] }, size)] as const;
    }),
  ]);
  const context = createContext(size);
  if (layers) context.drawImage(layers, 0, 0, size, size);
  const scene: PaintedScene = {
    size,
    clipPaths,
    pictures: {
      source: picture,
      ...(hasGlass && paintGlassImages(picture, options, size)),
      ...(hasLongShadow(options) && { 'long-shadow': drawLongShadow(picture, options, size) }),
    },
    backgrounds: new Map(backgrounds),
  };
  for (const element of painted) paintElement(context, element, scene);
  return context;
}

/** What the page engine makes of boxes without pictures. */
function loadMarkup(scene: IconScene, size: number): Promise<HTMLImageElement> {
  const markup = writeSceneMarkup(scene, size);
  return loadPicture(`data:image/svg+xml;base64,${btoa(markup)}`, 'Failed to load SVG image');
}

function createContext(size: number): Context {
  const context = new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  return context;
}

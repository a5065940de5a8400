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
import { getSourcePicture, identifySource, type Source } from './source-pictures';
import type { IconRaster } from './types';

export interface Drawing {
  readonly id: number;
  readonly image: ImageData;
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
  const drawing = drawInTurn(() => drawScene(identified, style, size)).then((image) => {
    return { id: ++lastId, image, rasters: new Map() };
  });
  drawings.set(key, drawing, size * size * 4);
  drawing.catch(() => drawings.delete(key));
  return drawing;
}

let lastTurn: Promise<unknown> = Promise.resolve();

/** Drawing keeps the page busy: between two scenes it gets a moment for everything else. */
function drawInTurn(draw: () => Promise<ImageData>): Promise<ImageData> {
  const turn = lastTurn.then(draw);
  lastTurn = turn.catch(() => {}).then(() => new Promise((resolve) => setTimeout(resolve)));
  return turn;
}

async function drawScene(source: Source, options: ProcessingOptions, size: number): Promise<ImageData> {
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
  try {
    return context.getImageData(0, 0, size, size);
  } catch {
    // The page engine gives no pixels of a canvas beyond its limits.
    throw new Error('Failed to create blob');
  }
}

/** What the page engine makes of boxes without pictures. */
function loadMarkup(scene: IconScene, size: number): Promise<HTMLImageElement> {
  const markup = writeSceneMarkup(scene, size);
  return loadPicture(`data:image/svg+xml;base64,${btoa(markup)}`, 'Failed to load SVG image');
}

function createContext(size: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  return context;
}

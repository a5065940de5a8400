// Draws scenes. All sizes up to 1024 pixels are scaled from one drawing, so each is drawn once and kept for a while.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { createLiquidGlassMasks } from '../apple-icon/masks';
import type { ProcessingOptions } from '../processing-options';
import { pickDrawnOptions } from '../render-keys';
import { getDrawnStyle } from '../scene/drawn-style';
import { createIconScene, nameGlassImages } from '../scene/icon-scene';
import { drawLongShadow } from '../scene/long-shadow-image';
import { writeSceneMarkup } from '../scene/markup';
import type { IconRaster } from './types';

export interface Drawing {
  readonly id: number;
  readonly image: ImageData;
  /** The rasters made from it, by what was asked for. */
  readonly rasters: Map<string, IconRaster>;
}

const drawings = new BoundedCache<Promise<Drawing>>({ maxEntries: 8, maxBytes: 134_217_728, ttlMs: 60_000 });

interface Source {
  readonly id: number;
  readonly text: string;
  /** Fails for a picture that can't be shown: a scene would just leave it out. */
  readonly check: Promise<unknown>;
}

/** Sources are long texts: they are compared here once instead of in every key. */
const sources: Source[] = [];
const MAX_SOURCES = 8;
let lastId = 0;

/** The scene of a style at `size` pixels. Equal requests share one drawing. */
export function drawIcon(source: string, options: ProcessingOptions, size: number): Promise<Drawing> {
  const { id, check } = identifySource(source);
  const style = getDrawnStyle(options);
  const key = `${id}:${size}:${JSON.stringify(pickDrawnOptions(style))}`;
  const known = drawings.get(key);
  if (known) return known;
  const drawing = Promise.all([drawInTurn(() => drawScene(source, style, size)), check]).then(([image]) => {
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

async function drawScene(source: string, options: ProcessingOptions, size: number): Promise<ImageData> {
  const { enabled, intensity } = options.liquidGlass;
  const [masks, shadow] = await Promise.all([
    enabled ? createLiquidGlassMasks(source, size, intensity, options) : undefined,
    drawLongShadow(source, options, size),
  ]);
  const scene = createIconScene(options, size, { glass: masks !== undefined, shadowImage: shadow !== undefined });
  const images = { source, ...(masks && nameGlassImages(masks)), ...(shadow && { 'long-shadow': shadow }) };
  return drawMarkup(writeSceneMarkup(scene, size, images), size);
}

async function drawMarkup(markup: string, size: number): Promise<ImageData> {
  const image = await loadPicture(`data:image/svg+xml;base64,${btoa(markup)}`, 'Failed to load SVG image');
  const context = new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, size, size);
  try {
    return context.getImageData(0, 0, size, size);
  } catch {
    // The page engine gives no pixels of a canvas beyond its limits.
    throw new Error('Failed to create blob');
  }
}

function identifySource(text: string): Source {
  const known = sources.find((source) => source.text === text);
  if (known) return known;
  const source = { id: ++lastId, text, check: loadPicture(text, 'Failed to load image') };
  sources.push(source);
  if (sources.length > MAX_SOURCES) sources.shift();
  return source;
}

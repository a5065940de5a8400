// Decodes sources. A picture much larger than a drawing is brought near its size once, which is also what keeps fine
// lines smooth.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { fetchFile } from '@/lib/utils/image/data-url';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { pool } from './icon-raster';
import type { SharedImage } from './recipes';

export interface Source {
  readonly id: number;
  readonly text: string;
}

/** Sources are long texts: they are compared here once instead of in every key. */
const sources: Source[] = [];
const MAX_SOURCES = 8;
let lastId = 0;
let lastPictureId = 0;

/** Vector drawings would grow with any enlargement. */
const MAX_SIDE = 8192;
/** Few: each is another picture to make and to keep. */
const SIDES = [1024, 1536, 2048, 3072, 4096, 6144, MAX_SIDE];

const pictures = new BoundedCache<Promise<SharedImage>>({ maxEntries: 8, maxBytes: 134_217_728, ttlMs: 60_000 });

export function identifySource(text: string): Source {
  const known = sources.find((source) => source.text === text);
  if (known) return known;
  const source = { id: ++lastId, text };
  sources.push(source);
  if (sources.length > MAX_SOURCES) sources.shift();
  return source;
}

/** The source for drawings that show it at up to `side` pixels. Fails for a picture that can't be shown. */
export function getSourcePicture({ id, text }: Source, side: number): Promise<SharedImage> {
  const pixels = SIDES.find((one) => one >= side) ?? MAX_SIDE;
  const key = `${id}:${pixels}`;
  const known = pictures.get(key);
  if (known) return known;
  const picture = decode(text, pixels);
  pictures.set(key, picture, 4 * pixels * pixels);
  picture.catch(() => pictures.delete(key));
  return picture;
}

/** The same for icons with glass, whose rim is made of the picture first. */
export function getGlassSourcePicture(source: Source, side: number): Promise<SharedImage> {
  return getSourcePicture(source, side).catch(() => {
    throw new Error('Failed to load image for Liquid Glass mask generation');
  });
}

async function decode(text: string, pixels: number): Promise<SharedImage> {
  // Other sites may let their pictures be shown, but not be read.
  const file = await fetchFile(text).catch(() => null);
  // Vector drawings are drawn sharp at any size.
  const isVector = file?.type.startsWith('image/svg') ?? false;
  const picture = file && !isVector ? file : await drawElement(text, pixels, isVector);
  const id = ++lastPictureId;
  const recipe = { key: `picture-${id}`, step: 'decode', file: picture, side: pixels } as const;
  const image = await pool.run({ pixels: pixels * pixels, shareAs: id }, recipe, 'shared').catch(() => {
    // It is none, or beyond the page engine's limits.
    throw new Error('Failed to load image');
  });
  return { id, ...image };
}

/** Only pages can load vector drawings. */
async function drawElement(text: string, pixels: number, isVector: boolean): Promise<ImageBitmap> {
  const element = await loadPicture(text, 'Failed to load image');
  const { naturalWidth, naturalHeight } = element;
  if (naturalWidth === 0 || naturalHeight === 0) throw new Error('Failed to load image');
  const scale = pixels / Math.max(naturalWidth, naturalHeight);
  const measure = (length: number) => Math.max(1, Math.round(length * (isVector ? scale : Math.min(1, scale))));
  const [width, height] = [measure(naturalWidth), measure(naturalHeight)];
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  context.imageSmoothingQuality = 'high';
  context.drawImage(element, 0, 0, width, height);
  return context.canvas.transferToImageBitmap();
}

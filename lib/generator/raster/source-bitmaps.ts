// Decodes sources to bitmaps. A source much larger than the icon is scaled down close to its size once, which also
// keeps fine lines smooth.
import { unwrapPixels } from '@/lib/utils/image/bitmap-file';
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { fetchFile } from '@/lib/utils/image/data-url';
import { drawInFrame, isSvg } from '@/lib/utils/image/draw-in-frame';
import { identifyImage } from '@/lib/utils/image/image-format';
import { pool } from './icon-raster';
import type { SharedImage } from './recipes';

export interface Source {
  readonly id: number;
  readonly text: string;
}

/** Sources are long texts. Each gets an id here, so that keys don't contain the text. */
const sources: Source[] = [];
const MAX_SOURCES = 8;
let lastId = 0;
let lastBitmapId = 0;

/** Limits SVGs, which would otherwise grow with any enlargement. */
const MAX_SIDE = 8192;
/** Only a few sizes because each means another bitmap to decode and keep. */
const SIDES = [1024, 1536, 2048, 3072, 4096, 6144, MAX_SIDE];

const sourceBitmaps = new BoundedCache<Promise<SharedImage>>({ maxEntries: 8, maxBytes: 134_217_728, ttlMs: 60_000 });

export function identifySource(text: string): Source {
  const existing = sources.find((source) => source.text === text);
  if (existing) return existing;
  const source = { id: ++lastId, text };
  sources.push(source);
  if (sources.length > MAX_SOURCES) sources.shift();
  return source;
}

/** Resolves to the bitmap for icons that show the source at up to `side` pixels. Rejects when it can't be displayed. */
export function getSourceBitmap({ id, text }: Source, side: number): Promise<SharedImage> {
  const pixels = SIDES.find((candidate) => candidate >= side) ?? MAX_SIDE;
  const key = `${id}:${pixels}`;
  const cached = sourceBitmaps.get(key);
  if (cached) return cached;
  const sourceBitmap = decode(text, pixels);
  sourceBitmaps.set(key, sourceBitmap, 4 * pixels * pixels);
  sourceBitmap.catch(() => sourceBitmaps.delete(key));
  return sourceBitmap;
}

/** The same for icons with glass. They need the bitmap for the rim first, hence the different error. */
export function getGlassSourceBitmap(source: Source, side: number): Promise<SharedImage> {
  return getSourceBitmap(source, side).catch(() => {
    throw new Error('Failed to load image for Liquid Glass mask generation');
  });
}

async function decode(text: string, pixels: number): Promise<SharedImage> {
  try {
    const file = await identifyImage(await fetchFile(text));
    const id = ++lastBitmapId;
    if (isSvg(file)) {
      // SVGs are rendered at the requested size, so that they stay sharp.
      const { images } = await drawInFrame(file, [pixels]);
      return { id, ...(await unwrapPixels(images[0] ?? file)) };
    }
    const recipe = { key: `picture-${id}`, step: 'decode', file, side: pixels } as const;
    return { id, ...(await pool.run({ pixels: pixels * pixels, shareAs: id }, recipe, 'shared')) };
  } catch (cause) {
    // The source isn't an image, or exceeds the browser's limits.
    throw new Error('Failed to load image', { cause });
  }
}

// Decodes sources. A picture much larger than a drawing is brought near its size once, which is also what keeps fine
// lines smooth.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { measurePicture, type Picture } from '../scene/fitted-picture';

export interface Source {
  readonly id: number;
  readonly text: string;
}

/** Sources are long texts: they are compared here once instead of in every key. */
const sources: Source[] = [];
const MAX_SOURCES = 8;
let lastId = 0;

const pictures = new BoundedCache<Promise<Picture>>({ maxEntries: 8, maxBytes: 134_217_728, ttlMs: 60_000 });

export function identifySource(text: string): Source {
  const known = sources.find((source) => source.text === text);
  if (known) return known;
  const source = { id: ++lastId, text };
  sources.push(source);
  if (sources.length > MAX_SOURCES) sources.shift();
  return source;
}

/** The source for drawings that show it at up to `side` pixels. Fails for a picture that can't be shown. */
export function getSourcePicture({ id, text }: Source, side: number): Promise<Picture> {
  // Few steps: each is another picture to make and to keep.
  const pixels = 1024 * 2 ** Math.max(0, Math.ceil(Math.log2(side / 1024)));
  const key = `${id}:${pixels}`;
  const known = pictures.get(key);
  if (known) return known;
  const picture = decode(text, pixels);
  pictures.set(key, picture, 4 * pixels * pixels);
  picture.catch(() => pictures.delete(key));
  return picture;
}

async function decode(text: string, pixels: number): Promise<Picture> {
  const element = await loadPicture(text, 'Failed to load image');
  const file = await (await fetch(text)).blob();
  // Vector drawings stay sharp at any size.
  if (file.type.startsWith('image/svg')) return element;
  const { width, height } = measurePicture(element);
  const scale = Math.min(1, pixels / Math.max(width, height));
  return createImageBitmap(file, {
    resizeWidth: Math.max(1, Math.round(width * scale)),
    resizeHeight: Math.max(1, Math.round(height * scale)),
    resizeQuality: 'high',
  }).catch(() => {
    // Pictures beyond the page engine's limits can be shown, but not drawn.
    throw new Error('Failed to load image');
  });
}

// Paints and caches the drawings from which icons are scaled. All sizes up to 1024 pixels share one drawing.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import type { ProcessingOptions } from '../processing-options';
import { pickDrawnOptions } from '../render-keys';
import { getDrawnStyle } from '../scene/drawn-style';
import { paintIcon } from './painting';
import type { SharedImage } from './recipes';
import { getGlassSourcePicture, getSourcePicture, identifySource } from './source-pictures';
import type { IconRaster } from './types';

/** The largest side of a canvas in the browser. */
const MAX_SIDE = 16_384;

export interface Drawing {
  readonly image: SharedImage;
  /** The rasters made from this drawing, keyed by size and sharpening. */
  readonly rasters: Map<string, IconRaster>;
}

const drawings = new BoundedCache<Promise<Drawing>>({ maxEntries: 8, maxBytes: 134_217_728, ttlMs: 60_000 });

/** Draws an icon in its style at `size` pixels. Equal requests share one drawing. */
export function drawIcon(source: string, options: ProcessingOptions, size: number): Promise<Drawing> {
  const identified = identifySource(source);
  const style = getDrawnStyle(options);
  const key = `${identified.id}:${size}:${JSON.stringify(pickDrawnOptions(style))}`;
  const known = drawings.get(key);
  if (known) return known;
  const paint = async () => {
    if (size > MAX_SIDE) throw new Error('Failed to create blob');
    const getPicture = style.liquidGlass.enabled ? getGlassSourcePicture : getSourcePicture;
    const picture = await getPicture(identified, size * Math.max(1, style.iconScale / 100));
    return paintIcon(picture, style, size);
  };
  const drawing = paint().then((image): Drawing => ({ image, rasters: new Map() }));
  drawings.set(key, drawing, size * size * 4);
  drawing.catch(() => drawings.delete(key));
  return drawing;
}

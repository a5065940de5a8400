// Paints and caches base icons: styled icons that are scaled down to the requested sizes. All sizes up to 1024 pixels
// share one base icon.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import type { ProcessingOptions } from '../processing-options';
import { pickDrawnOptions } from '../render-keys';
import { getDrawnStyle } from '../scene/drawn-style';
import { paintIcon } from './painting';
import type { SharedImage } from './recipes';
import { getGlassSourceBitmap, getSourceBitmap, identifySource } from './source-bitmaps';
import type { IconRaster } from './types';

/** The largest side of a canvas in the browser. */
const MAX_SIDE = 16_384;

export interface CachedBaseIcon {
  readonly image: SharedImage;
  /** The rasters made from this base icon, keyed by size and sharpening. */
  readonly rasters: Map<string, IconRaster>;
}

const baseIcons = new BoundedCache<Promise<CachedBaseIcon>>({ maxEntries: 8, maxBytes: 134_217_728, ttlMs: 60_000 });

/** Paints an icon in its style at `size` pixels. Equal requests share one base icon. */
export function getBaseIcon(source: string, options: ProcessingOptions, size: number): Promise<CachedBaseIcon> {
  const identified = identifySource(source);
  const style = getDrawnStyle(options);
  const key = `${identified.id}:${size}:${JSON.stringify(pickDrawnOptions(style))}`;
  const cached = baseIcons.get(key);
  if (cached) return cached;
  const paint = async () => {
    if (size > MAX_SIDE) throw new Error('Failed to create blob');
    const getBitmap = style.liquidGlass.enabled ? getGlassSourceBitmap : getSourceBitmap;
    const sourceBitmap = await getBitmap(identified, size * Math.max(1, style.iconScale / 100));
    return paintIcon(sourceBitmap, style, size);
  };
  const baseIcon = paint().then((image): CachedBaseIcon => ({ image, rasters: new Map() }));
  baseIcons.set(key, baseIcon, size * size * 4);
  baseIcon.catch(() => baseIcons.delete(key));
  return baseIcon;
}

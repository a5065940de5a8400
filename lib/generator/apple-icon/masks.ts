// Provides the images of the glass overlay as data URLs, for pages that show them as elements.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { normalizeIconAdjustments } from '../icon-adjustments';
import type { ProcessingOptions } from '../processing-options';
import { paintGlassFiles } from '../raster/painting';
import { getGlassSourceBitmap, identifySource } from '../raster/source-bitmaps';
import { writeIconTransform } from '../scene/icon-transform';
import { type GlassMeasures, getClipLayers, type LiquidGlassMasks, measureGlass } from './glass-images';

const cache = new BoundedCache<Promise<LiquidGlassMasks>>({ maxEntries: 8, maxBytes: 33_554_432, ttlMs: 60_000 });

/** Creates the masks for a source image. Equal requests share one result. */
export function createLiquidGlassMasks(
  sourceUrl: string,
  size: number,
  intensity: number,
  options: ProcessingOptions,
): Promise<LiquidGlassMasks> {
  if (typeof OffscreenCanvas === 'undefined') return Promise.resolve(useSourceForAll(sourceUrl));
  const key = writeKey(sourceUrl, size, measureGlass(size, intensity), options);
  const cached = cache.get(key);
  if (cached) return cached;
  const liquidGlass = { ...options.liquidGlass, intensity };
  const pending = drawMasks(sourceUrl, size, { ...options, liquidGlass });
  cache.set(key, pending, 2 * key.length);
  pending.then(
    (masks) => {
      if (cache.get(key) !== pending) return;
      const length = Object.values(masks).reduce((sum, url) => sum + url.length, key.length);
      cache.set(key, pending, 2 * length);
    },
    () => {
      if (cache.get(key) === pending) cache.delete(key);
    },
  );
  return pending;
}

/** Without `OffscreenCanvas`, the icon itself replaces every image. */
function useSourceForAll(url: string): LiquidGlassMasks {
  return {
    sourceDataUrl: url,
    rimMaskDataUrl: url,
    topRimMaskDataUrl: url,
    specularMaskDataUrl: url,
    undershineMaskDataUrl: url,
    ambientMaskDataUrl: url,
    frostedDataUrl: url,
    refractedDataUrl: url,
  };
}

function writeKey(sourceUrl: string, size: number, measures: GlassMeasures, options: ProcessingOptions): string {
  const { iconOffset, iconShape, iconBorderRadius } = options;
  const style = JSON.stringify({
    transform: writeIconTransform(options),
    iconAdjustments: normalizeIconAdjustments(options.iconAdjustments),
    iconOffset,
    iconShape,
    iconBorderRadius,
    clipLayers: getClipLayers(options).map(({ id, shape, borderRadius, margin, rotation, offset }) => {
      return { id, shape, borderRadius, margin, rotation, offset };
    }),
  });
  const blurs = [measures.frostBlur, measures.refractionBlur].map((blur) => Math.round(10 * blur));
  return [size, measures.rimWidth, sourceUrl, style, ...blurs].join(':');
}

async function drawMasks(sourceUrl: string, size: number, options: ProcessingOptions): Promise<LiquidGlassMasks> {
  const sourceBitmap = await getGlassSourceBitmap(identifySource(sourceUrl), size);
  const images = await paintGlassFiles(sourceBitmap, options, size);
  return {
    sourceDataUrl: images['glass-source'],
    rimMaskDataUrl: images.rim,
    topRimMaskDataUrl: images['top-rim'],
    specularMaskDataUrl: images.specular,
    undershineMaskDataUrl: images.undershine,
    ambientMaskDataUrl: images.ambient,
    frostedDataUrl: images.frosted,
    refractedDataUrl: images.refracted,
  };
}

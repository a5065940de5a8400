import { useState } from 'react';
import { createLiquidGlassMasks } from '@/lib/generator/apple-icon';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { getGlassImageUrls } from '@/lib/generator/scene/icon-scene';
import type { LiveImage } from './live-image';
import { STAGE_SIDE } from './stage-size';
import { useLatestJob } from './use-latest-job';

/** CSS images by name. Their URLs are long, so the CSS is written once instead of for every frame. */
export type GlassImages = Readonly<Record<string, string>>;

interface LiveGlass {
  readonly sourceUrl: string | undefined;
  /** The style for which the images were made. */
  readonly options: ProcessingOptions;
  readonly images: GlassImages;
}

/**
 * The images for the live preview's glass effect, or null. The previous images remain until new ones are ready, unless
 * the image has changed.
 */
export function useGlassImages(options: ProcessingOptions, image: LiveImage | null): LiveGlass | null {
  const source = image?.url;
  const sourceUrl = image?.sourceUrl;
  const isWanted = options.liquidGlass.enabled && source !== undefined;
  const [glass, setGlass] = useState<LiveGlass | null>(null);
  if (glass && !(isWanted && glass.sourceUrl === sourceUrl)) setGlass(null);

  useLatestJob(
    async (signal) => {
      if (!isWanted) return;
      try {
        const masks = await createLiquidGlassMasks(source, STAGE_SIDE, options.liquidGlass.intensity, options);
        const written = Object.entries(getGlassImageUrls(masks)).map(([name, url]) => [
          name,
          `url("${url}") center / contain no-repeat`,
        ]);
        if (!signal.aborted) setGlass({ sourceUrl, options, images: Object.fromEntries(written) });
      } catch (error) {
        console.error('Failed to prepare Liquid Glass masks:', error);
        if (!signal.aborted) setGlass(null);
      }
    },
    [options, source],
  );
  return glass;
}

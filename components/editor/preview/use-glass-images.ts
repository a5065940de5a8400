import { useState } from 'react';
import { createLiquidGlassMasks } from '@/lib/generator/apple-icon';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { nameGlassImages } from '@/lib/generator/scene/icon-scene';
import { STAGE_SIDE } from './stage-size';
import { useLatestJob } from './use-latest-job';

/** CSS images by name: their texts are long, so they are written once and not for every frame. */
export type GlassImages = Readonly<Record<string, string>>;

/** What the glass treatment of the live preview is made of, or null. The last images stay until the next are ready. */
export function useGlassImages(options: ProcessingOptions, source: string | undefined): GlassImages | null {
  const isWanted = options.liquidGlass.enabled && source !== undefined;
  const [images, setImages] = useState<GlassImages | null>(null);
  if (!isWanted && images) setImages(null);

  useLatestJob(
    async (signal) => {
      if (!isWanted) return;
      try {
        const masks = await createLiquidGlassMasks(source, STAGE_SIDE, options.liquidGlass.intensity, options);
        const written = Object.entries(nameGlassImages(masks)).map(([name, url]) => [
          name,
          `url("${url}") center / contain no-repeat`,
        ]);
        if (!signal.aborted) setImages(Object.fromEntries(written));
      } catch (error) {
        console.error('Failed to prepare Liquid Glass masks:', error);
        if (!signal.aborted) setImages(null);
      }
    },
    [options, source],
  );
  return images;
}

import { useState } from 'react';
import { createLiquidGlassMasks } from '@/lib/generator/apple-icon';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { nameGlassImages } from '@/lib/generator/scene/icon-scene';
import type { SceneImages } from '@/lib/generator/scene/types';
import { STAGE_SIDE } from './stage-size';
import { useLatestJob } from './use-latest-job';

type GlassImages = Omit<SceneImages, 'source'>;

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
        if (!signal.aborted) setImages(nameGlassImages(masks));
      } catch (error) {
        console.error('Failed to prepare Liquid Glass masks:', error);
        if (!signal.aborted) setImages(null);
      }
    },
    [options, source],
  );
  return images;
}

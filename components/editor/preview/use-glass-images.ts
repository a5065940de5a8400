import { useState } from 'react';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import type { SceneImages } from '@/lib/generator/scene/types';
import { STAGE_SIDE } from './stage-size';
import { useLatestJob } from './use-latest-job';

type GlassImages = Omit<SceneImages, 'source'>;

/**
 * What the glass treatment of the live preview is made of, or null. The last images stay until the next are ready.
 * `loadSource` changes with the image.
 */
export function useGlassImages(
  options: ProcessingOptions,
  isWanted: boolean,
  loadSource: () => Promise<string>,
): GlassImages | null {
  const [images, setImages] = useState<GlassImages | null>(null);
  if (!isWanted && images) setImages(null);

  useLatestJob(
    async (signal) => {
      if (!isWanted) return;
      try {
        const [source, { createLiquidGlassMasks }, { nameGlassImages }] = await Promise.all([
          loadSource(),
          import('@/lib/generator/apple-icon'),
          import('@/lib/generator/scene/icon-scene'),
        ]);
        if (signal.aborted) return;
        const masks = await createLiquidGlassMasks(source, STAGE_SIDE, options.liquidGlass.intensity, options);
        if (!signal.aborted) setImages(nameGlassImages(masks));
      } catch (error) {
        console.error('Failed to prepare Liquid Glass masks:', error);
        if (!signal.aborted) setImages(null);
      }
    },
    [options, isWanted, loadSource],
  );
  return images;
}

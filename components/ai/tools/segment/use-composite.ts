import { type RefObject, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { retryUntilDone } from '@/client/ai/retry-until-done';
import { type AreaSize, keepPainted } from '@/components/ui';
import { drawImages, type LayerImages } from './composite';
import type { Segmentation } from './segmentation';

interface Composite {
  /** Set until the first rendering has ended. */
  readonly isRendering: boolean;
  readonly size: AreaSize | null;
}

/**
 * Redraws the canvas when the layers change. Only the newest rendering counts because older ones may load later.
 */
export function useComposite(
  { store }: Segmentation,
  layerImages: LayerImages,
  canvas: RefObject<HTMLCanvasElement | null>,
): Composite {
  const layers = useStore(store, (state) => (state.step === 'layers' ? state.layers : null));
  const [composite, setComposite] = useState<Composite>({ isRendering: true, size: null });

  useEffect(() => {
    if (!layers) return setComposite({ isRendering: true, size: null });
    let isNewest = true;
    const draw = async () => {
      try {
        const loaded = await layerImages.load(layers);
        const context = canvas.current?.getContext('2d');
        if (!isNewest || !context) return true;
        drawImages(context, loaded);
        const [first] = loaded;
        const size = first && { width: first.naturalWidth, height: first.naturalHeight };
        setComposite((last) => ({ isRendering: false, size: last.size ?? size ?? null }));
        return true;
      } catch (error) {
        console.error('Failed to render composite preview:', error);
        if (isNewest) setComposite((last) => ({ ...last, isRendering: false }));
        return false;
      }
    };
    const paint = () => void retryUntilDone(draw, () => isNewest);
    const stopPainting = canvas.current && keepPainted(canvas.current, paint);
    return () => {
      isNewest = false;
      stopPainting?.();
    };
  }, [layers, layerImages, canvas]);

  return composite;
}

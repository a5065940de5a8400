import { type RefObject, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { AreaSize } from '@/components/ui';
import { drawPictures, type LayerPictures } from './composite';
import type { Segmentation } from './segmentation';

interface Composite {
  /** Set until the first drawing has ended. */
  readonly isDrawing: boolean;
  readonly size: AreaSize | null;
}

/**
 * Redraws the canvas when the layers change. Only the newest drawing counts because older ones may take longer to load.
 */
export function useComposite(
  { store }: Segmentation,
  pictures: LayerPictures,
  canvas: RefObject<HTMLCanvasElement | null>,
): Composite {
  const layers = useStore(store, (state) => (state.step === 'layers' ? state.layers : null));
  const [composite, setComposite] = useState<Composite>({ isDrawing: true, size: null });

  useEffect(() => {
    if (!layers) return setComposite({ isDrawing: true, size: null });
    let isNewest = true;
    const draw = async () => {
      try {
        const loaded = await pictures.load(layers);
        const context = canvas.current?.getContext('2d');
        if (!isNewest || !context) return;
        drawPictures(context, loaded);
        const [first] = loaded;
        const size = first && { width: first.naturalWidth, height: first.naturalHeight };
        setComposite((last) => ({ isDrawing: false, size: last.size ?? size ?? null }));
      } catch (error) {
        console.error('Failed to render composite preview:', error);
        if (isNewest) setComposite((last) => ({ ...last, isDrawing: false }));
      }
    };
    void draw();
    return () => {
      isNewest = false;
    };
  }, [layers, pictures, canvas]);

  return composite;
}

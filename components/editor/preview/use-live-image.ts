import { useEffect, useEffectEvent, useState } from 'react';
import { useEditorStore } from '@/stores/editor';
import { createSmallerCopies, getLongerSide, type LiveImage, loadWithRetries, releaseImage } from './live-image';

const NO_IMAGES: readonly LiveImage[] = [];
/** Sizes for SVGs, which are rendered as large as they are shown. */
const SVG_SIDES = [512, 1024, 2048];
const MAX_SVG_SIDE = 4096;
/** The same message as for a failed export. */
const LOAD_FAILED = 'Failed to load image';

/**
 * Returns the image at `url`, or a smaller copy whose longer side has at least `side` pixels. The previous image
 * remains until the next has loaded.
 */
export function useLiveImage(url: string, side: number): LiveImage | null {
  /** The largest first. */
  const [images, setImages] = useState(NO_IMAGES);
  const [largest] = images;
  const isTooSmall = largest?.isSvg === true && getLongerSide(largest.element) < Math.min(side, MAX_SVG_SIDE);

  const load = useEffectEvent(async (signal: AbortSignal) => {
    const svgSide = SVG_SIDES.find((candidate) => candidate >= side) ?? MAX_SVG_SIDE;
    const original = await loadWithRetries(url, svgSide, signal, () => setImages(NO_IMAGES));
    if (!original) {
      // Without this message, a damaged file would look like an empty image.
      if (!signal.aborted) useEditorStore.getState().setError(LOAD_FAILED);
      return;
    }
    // Makes the copies before anything is shown, because drawing a large original would block the page.
    const copies = original.isSvg ? [] : await createSmallerCopies(original, signal).catch(() => NO_IMAGES);
    const all = [original, ...copies];
    if (signal.aborted) all.forEach(releaseImage);
    else setImages(all);
  });

  useEffect(() => {
    const loading = new AbortController();
    void load(loading.signal);
    return () => {
      loading.abort();
      const { error, setError } = useEditorStore.getState();
      if (error === LOAD_FAILED) setError(null);
    };
  }, [url]);
  useEffect(() => {
    const loading = new AbortController();
    if (isTooSmall) void load(loading.signal);
    return () => loading.abort();
  }, [isTooSmall]);

  // Releases the object URLs once their images are no longer shown.
  useEffect(() => () => images.forEach(releaseImage), [images]);

  return images.findLast(({ element }) => getLongerSide(element) >= side) ?? images[0] ?? null;
}

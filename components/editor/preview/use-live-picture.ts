import { useEffect, useEffectEvent, useState } from 'react';
import { useEditorStore } from '@/stores/editor';
import { copyPicture, type LivePicture, loadWithRetries, measureSide, releasePicture } from './live-picture';

const NO_PICTURES: readonly LivePicture[] = [];
/** Sizes for SVGs, which are rendered as large as they are shown. */
const DRAWN_SIDES = [512, 1024, 2048];
const MAX_DRAWN_SIDE = 4096;
/** The same message as for a failed export. */
const LOAD_FAILED = 'Failed to load image';

/**
 * Returns the picture at `address`, or a smaller copy whose longer side has at least `side` pixels. The previous
 * picture remains until the next has loaded.
 */
export function useLivePicture(address: string, side: number): LivePicture | null {
  /** The largest first. */
  const [pictures, setPictures] = useState(NO_PICTURES);
  const [largest] = pictures;
  const isTooSmall = largest?.isDrawn === true && measureSide(largest.element) < Math.min(side, MAX_DRAWN_SIDE);

  const load = useEffectEvent(async (signal: AbortSignal) => {
    const drawnSide = DRAWN_SIDES.find((one) => one >= side) ?? MAX_DRAWN_SIDE;
    const original = await loadWithRetries(address, drawnSide, signal, () => setPictures(NO_PICTURES));
    if (!original) {
      // Without this message, a damaged file would look like an empty picture.
      if (!signal.aborted) useEditorStore.getState().setError(LOAD_FAILED);
      return;
    }
    // Makes the copies before anything is shown, because drawing a large original would block the page.
    const copies = original.isDrawn ? [] : await copyPicture(original, signal).catch(() => NO_PICTURES);
    const all = [original, ...copies];
    if (signal.aborted) all.forEach(releasePicture);
    else setPictures(all);
  });

  useEffect(() => {
    const loading = new AbortController();
    void load(loading.signal);
    return () => {
      loading.abort();
      const { error, setError } = useEditorStore.getState();
      if (error === LOAD_FAILED) setError(null);
    };
  }, [address]);
  useEffect(() => {
    const loading = new AbortController();
    if (isTooSmall) void load(loading.signal);
    return () => loading.abort();
  }, [isTooSmall]);

  // Releases the object URLs once their pictures are no longer shown.
  useEffect(() => () => pictures.forEach(releasePicture), [pictures]);

  return pictures.findLast(({ element }) => measureSide(element) >= side) ?? pictures[0] ?? null;
}

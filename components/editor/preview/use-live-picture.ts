import { useEffect, useEffectEvent, useState } from 'react';
import { useEditorStore } from '@/stores/editor';
import { copyPicture, type LivePicture, loadWithRetries, measureSide, releasePicture } from './live-picture';

const NO_PICTURES: readonly LivePicture[] = [];
/** Of drawings: each is drawn as large as it shows. */
const DRAWN_SIDES = [512, 1024, 2048];
const MAX_DRAWN_SIDE = 4096;
/** As the export has it. */
const LOAD_FAILED = 'Failed to load image';

/**
 * The picture at `address`, or a copy that still has `side` pixels each way. The last picture stays until the next has
 * loaded.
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
      // Else a damaged file would look like an empty picture.
      if (!signal.aborted) useEditorStore.getState().setError(LOAD_FAILED);
      return;
    }
    // The copies come first: the page would stand still until it has drawn a large original.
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

  // Addresses are released when nothing shows them any more.
  useEffect(() => () => pictures.forEach(releasePicture), [pictures]);

  return pictures.findLast(({ element }) => measureSide(element) >= side) ?? pictures[0] ?? null;
}

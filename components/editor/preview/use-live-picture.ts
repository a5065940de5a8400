import { useEffect, useState } from 'react';
import { useEditorStore } from '@/stores/editor';
import { copyPicture, type LivePicture, loadWithRetries, measureSide, releasePicture } from './live-picture';

const NO_PICTURES: readonly LivePicture[] = [];
/** Of a drawing. The larger one is for close looks. */
const SIDES = { usual: 2048, large: 4096 } as const;
/** As the export has it. */
const LOAD_FAILED = 'Failed to load image';

/**
 * The picture at `address`, or a copy that still has `side` pixels each way. The last picture stays until the next has
 * loaded.
 */
export function useLivePicture(address: string, side: number): LivePicture | null {
  /** The largest first. */
  const [pictures, setPictures] = useState(NO_PICTURES);
  const drawnSide = pictures[0]?.isDrawn && side > SIDES.usual ? SIDES.large : SIDES.usual;

  useEffect(() => {
    const loading = new AbortController();
    const { signal } = loading;
    const load = async () => {
      const original = await loadWithRetries(address, drawnSide, signal, () => setPictures(NO_PICTURES));
      if (!original) {
        // Else a damaged file would look like an empty picture.
        if (!signal.aborted) useEditorStore.getState().setError(LOAD_FAILED);
        return;
      }
      // The copies come first: the page would stand still until it has drawn a large original.
      const copies = await copyPicture(original, signal).catch(() => NO_PICTURES);
      const all = [original, ...copies];
      if (signal.aborted) all.forEach(releasePicture);
      else setPictures(all);
    };
    void load();
    return () => {
      loading.abort();
      const { error, setError } = useEditorStore.getState();
      if (error === LOAD_FAILED) setError(null);
    };
  }, [address, drawnSide]);

  // Addresses are released when nothing shows them any more.
  useEffect(() => () => pictures.forEach(releasePicture), [pictures]);

  return pictures.findLast(({ element }) => measureSide(element) >= side) ?? pictures[0] ?? null;
}

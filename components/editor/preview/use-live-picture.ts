import { useEffect, useState } from 'react';
import { copyPicture, type LivePicture, loadWithRetries, measureSide, releasePicture } from './live-picture';

const NO_PICTURES: readonly LivePicture[] = [];

/**
 * The picture at `address`, or a copy that still has `side` pixels each way. The last picture stays until the next has
 * loaded.
 */
export function useLivePicture(address: string, side: number): LivePicture | null {
  /** The largest first. */
  const [pictures, setPictures] = useState(NO_PICTURES);

  useEffect(() => {
    const loading = new AbortController();
    const { signal } = loading;
    const load = async () => {
      const original = await loadWithRetries(address, signal, () => setPictures(NO_PICTURES));
      if (!original) return;
      // The copies come first: the page would stand still until it has drawn a large original. Vector drawings, and
      // pictures of other sites, have none.
      const copies = await copyPicture(original).catch(() => NO_PICTURES);
      const all = [original, ...copies];
      if (signal.aborted) all.forEach(releasePicture);
      else setPictures(all);
    };
    void load();
    return () => loading.abort();
  }, [address]);

  // Addresses are released when nothing shows them any more.
  useEffect(() => () => pictures.forEach(releasePicture), [pictures]);

  return pictures.findLast(({ element }) => measureSide(element) >= side) ?? pictures[0] ?? null;
}

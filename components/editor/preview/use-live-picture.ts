import { useEffect, useState } from 'react';
import { copyPicture, type LivePicture, loadWithRetries, measureSide, releasePicture } from './live-picture';

const NO_COPIES: readonly LivePicture[] = [];

/**
 * The picture at `address`, or a copy that still has `side` pixels each way. The last picture stays until the next has
 * loaded.
 */
export function useLivePicture(address: string, side: number): LivePicture | null {
  const [original, setOriginal] = useState<LivePicture | null>(null);
  const [copies, setCopies] = useState(NO_COPIES);

  useEffect(() => {
    const loading = new AbortController();
    const { signal } = loading;
    loadWithRetries(address, signal, () => setOriginal(null)).then((picture) => {
      if (picture) setOriginal(picture);
    });
    return () => loading.abort();
  }, [address]);

  useEffect(() => {
    if (!original) return;
    let isCurrent = true;
    copyPicture(original).then(
      (made) => (isCurrent ? setCopies(made) : made.forEach(releasePicture)),
      // Vector drawings, and pictures of other sites, are shown as they are.
      () => {},
    );
    return () => {
      isCurrent = false;
      setCopies(NO_COPIES);
    };
  }, [original]);

  // Addresses are released when nothing shows them any more.
  useEffect(() => () => releasePicture(original), [original]);
  useEffect(() => () => copies.forEach(releasePicture), [copies]);

  return copies.findLast(({ element }) => measureSide(element) >= side) ?? original;
}

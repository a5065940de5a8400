import { useEffect, useState } from 'react';
import { type LivePicture, loadWithRetries, releasePicture, shrinkPicture } from './live-picture';

/** The picture at `address`, with no more pixels than needed. The last one stays until the next has loaded. */
export function useLivePicture(address: string | null, pixels: number): LivePicture | null {
  const [original, setOriginal] = useOwnedPicture();
  const [small, setSmall] = useOwnedPicture();
  const [smallOf, setSmallOf] = useState<LivePicture | null>(null);

  useEffect(() => {
    if (address === null) return setOriginal(null);
    const loading = new AbortController();
    loadWithRetries(address, loading.signal, () => !loading.signal.aborted && setOriginal(null)).then((picture) => {
      if (picture) setOriginal(picture);
    });
    return () => loading.abort();
  }, [address, setOriginal]);

  useEffect(() => {
    if (!original) return;
    let isCurrent = true;
    shrinkPicture(original, pixels).then(
      (picture) => {
        if (!isCurrent) return releasePicture(picture);
        setSmall(picture);
        setSmallOf(original);
      },
      // Vector drawings, and pictures of other sites, are shown as they are.
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [original, pixels, setSmall]);

  return (original && smallOf === original && small) || original;
}

/** A picture whose address is released as soon as another takes its place. */
function useOwnedPicture() {
  const state = useState<LivePicture | null>(null);
  const [picture] = state;
  useEffect(() => () => releasePicture(picture), [picture]);
  return state;
}

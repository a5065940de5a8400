import { useEffect, useState } from 'react';

const DELAY_MS = 200;

/** Becomes true once loading takes long enough to need an indicator. Most lists load sooner. */
export function useIsLoadingSlow(): boolean {
  const [isLoadingSlow, setIsLoadingSlow] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsLoadingSlow(true), DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return isLoadingSlow;
}

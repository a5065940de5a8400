import { useEffect, useState } from 'react';

const DELAY_MS = 200;

/** Becomes true once loading takes long enough to need an indicator. Most lists load sooner. */
export function useIsLate(): boolean {
  const [isLate, setIsLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsLate(true), DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return isLate;
}

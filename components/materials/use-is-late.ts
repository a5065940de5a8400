import { useEffect, useState } from 'react';

const DELAY_MS = 200;

/** Whether loading takes so long that it should be seen: most lists are there before anybody misses them. */
export function useIsLate(): boolean {
  const [isLate, setIsLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsLate(true), DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return isLate;
}

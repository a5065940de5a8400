import { useState } from 'react';

/**
 * For the button that pauses a set: it ends only after the order that is on its way. Who sees nothing of that clicks
 * again, and by then the button may cancel the set, or pay for the rest of it.
 */
export function usePausing(isRunning: boolean, onPause: () => void) {
  const [isPausing, setIsPausing] = useState(false);
  if (isPausing && !isRunning) setIsPausing(false);
  const pause = () => {
    setIsPausing(true);
    onPause();
  };
  return { isPausing, pause };
}

import { useState } from 'react';

/**
 * For the button that pauses a set. Pausing only takes effect after the order in flight: without feedback, users would
 * click again, and by then the button may cancel the set or pay for the rest of it.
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

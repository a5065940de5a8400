import { useCallback, useSyncExternalStore } from 'react';

function subscribe(listener: () => void) {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/** Whether the window is shorter than `threshold` pixels. */
export function useIsCompactHeight(threshold = 900): boolean {
  return useSyncExternalStore(
    subscribe,
    useCallback(() => window.innerHeight < threshold, [threshold]),
  );
}

export const useWindowHeight = (): number => useSyncExternalStore(subscribe, () => window.innerHeight);

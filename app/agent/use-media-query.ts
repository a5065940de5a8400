import { useCallback, useSyncExternalStore } from 'react';

/** Matches windows in which side panels cover the page. */
export const NARROW_WINDOW = '(max-width: 1023px)';
export const COVERING_PREVIEW = '(max-width: 1279px)';

export const matchesMedia = (query: string): boolean => window.matchMedia(query).matches;

export function useMediaQuery(query: string): boolean {
  const subscribe = useCallback(
    (listener: () => void) => {
      const media = window.matchMedia(query);
      media.addEventListener('change', listener);
      return () => media.removeEventListener('change', listener);
    },
    [query],
  );
  return useSyncExternalStore(subscribe, () => matchesMedia(query));
}

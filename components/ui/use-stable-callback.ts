import { useCallback, useLayoutEffect, useRef } from 'react';

/** Returns a function with a stable identity that calls the newest `callback`. For events, not for rendering. */
export function useStableCallback<Args extends unknown[], Result>(callback: (...args: Args) => Result) {
  const newest = useRef(callback);
  useLayoutEffect(() => {
    newest.current = callback;
  });
  return useCallback((...args: Args) => newest.current(...args), []);
}

import { useCallback, useLayoutEffect, useRef } from 'react';

/** A function that stays the same from render to render and runs the newest `callback`: for events, not for rendering. */
export function useStableCallback<Args extends unknown[], Result>(callback: (...args: Args) => Result) {
  const newest = useRef(callback);
  useLayoutEffect(() => {
    newest.current = callback;
  });
  return useCallback((...args: Args) => newest.current(...args), []);
}

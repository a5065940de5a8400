import { useCallback, useEffect, useRef } from 'react';

/**
 * Follows the pointer from a press until it is let go, wherever in the window that is. Call the returned function in
 * the press; what it is given may be older than the newest render, so let it read state through stable callbacks.
 */
export function usePointerDrag() {
  const running = useRef<AbortController>(undefined);
  useEffect(() => () => running.current?.abort(), []);

  return useCallback((onMove: (event: PointerEvent) => void, onEnd?: () => void) => {
    running.current?.abort();
    const drag = new AbortController();
    running.current = drag;
    const end = () => {
      drag.abort();
      onEnd?.();
    };
    const { signal } = drag;
    window.addEventListener('pointermove', onMove, { signal });
    window.addEventListener('pointerup', end, { signal });
    window.addEventListener('pointercancel', end, { signal });
  }, []);
}

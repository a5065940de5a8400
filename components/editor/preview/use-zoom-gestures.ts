import { type RefObject, useEffect } from 'react';
import { useStableCallback } from '@/components/ui';
import { changeZoom } from './stage-size';

/** Pixels per zoom step. One notch of a mouse wheel is more, a single finger movement far less. */
const STEP_LENGTH = 50;

/** Ctrl + wheel, and two fingers on a touchpad or touchscreen, zoom in the same steps as the buttons − and +. */
export function useZoomGestures(
  area: RefObject<HTMLElement | null>,
  zoom: number,
  setZoom: (zoom: number) => void,
): void {
  const step = useStableCallback((steps: 1 | -1) => setZoom(changeZoom(zoom, steps)));
  useEffect(() => {
    let way = 0;
    const follow = (length: number) => {
      way = Math.sign(length) === Math.sign(way) ? way + length : length;
      if (Math.abs(way) < STEP_LENGTH) return;
      step(way < 0 ? 1 : -1);
      way = 0;
    };
    const turn = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      follow(event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? event.deltaY : event.deltaY * STEP_LENGTH);
    };
    let distance = 0;
    const pinch = (event: TouchEvent) => {
      const [one, other] = event.touches;
      if (!one || !other) return;
      event.preventDefault();
      const before = distance;
      distance = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);
      if (event.type === 'touchmove') follow(before - distance);
    };
    const listeners = new AbortController();
    const options = { passive: false, signal: listeners.signal };
    area.current?.addEventListener('wheel', turn, options);
    area.current?.addEventListener('touchstart', pinch, options);
    area.current?.addEventListener('touchmove', pinch, options);
    return () => listeners.abort();
  }, [area, step]);
}

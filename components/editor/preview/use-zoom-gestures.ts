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
    let total = 0;
    const accumulate = (length: number) => {
      total = Math.sign(length) === Math.sign(total) ? total + length : length;
      if (Math.abs(total) < STEP_LENGTH) return;
      step(total < 0 ? 1 : -1);
      total = 0;
    };
    const handleWheel = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      accumulate(event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? event.deltaY : event.deltaY * STEP_LENGTH);
    };
    let distance = 0;
    const handlePinch = (event: TouchEvent) => {
      const [first, second] = event.touches;
      if (!first || !second) return;
      event.preventDefault();
      const before = distance;
      distance = Math.hypot(first.clientX - second.clientX, first.clientY - second.clientY);
      if (event.type === 'touchmove') accumulate(before - distance);
    };
    const listeners = new AbortController();
    const options = { passive: false, signal: listeners.signal };
    area.current?.addEventListener('wheel', handleWheel, options);
    area.current?.addEventListener('touchstart', handlePinch, options);
    area.current?.addEventListener('touchmove', handlePinch, options);
    return () => listeners.abort();
  }, [area, step]);
}

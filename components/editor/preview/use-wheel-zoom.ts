import { type RefObject, useEffect } from 'react';
import { useStableCallback } from '@/components/ui';
import { changeZoom } from './stage-size';

/** In pixels. A mouse wheel's notch is more than that, a touchpad's moves are far less. */
const STEP_LENGTH = 50;

/** Ctrl and the wheel, or two fingers on a touchpad, act like the buttons − and +. */
export function useWheelZoom(area: RefObject<HTMLElement | null>, zoom: number, setZoom: (zoom: number) => void): void {
  const step = useStableCallback((steps: 1 | -1) => setZoom(changeZoom(zoom, steps)));
  useEffect(() => {
    let way = 0;
    const turn = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      const length = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? event.deltaY : event.deltaY * STEP_LENGTH;
      way = Math.sign(length) === Math.sign(way) ? way + length : length;
      if (Math.abs(way) < STEP_LENGTH) return;
      step(way < 0 ? 1 : -1);
      way = 0;
    };
    const { current } = area;
    current?.addEventListener('wheel', turn, { passive: false });
    return () => current?.removeEventListener('wheel', turn);
  }, [area, step]);
}

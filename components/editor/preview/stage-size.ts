import type { AreaSize } from '@/components/ui';

/** The live preview is laid out at this size, whatever size it shows at. */
export const STAGE_SIDE = 400;
/** Free space around the stage. */
const MARGIN = 32;

export const ZOOM = { min: 25, max: 200, step: 25 } as const;

export const changeZoom = (zoom: number, steps: 1 | -1): number =>
  Math.min(ZOOM.max, Math.max(ZOOM.min, zoom + steps * ZOOM.step));

/** Rounds to whole screen pixels because a line on half a pixel looks dashed. */
export function snapToPixels(length: number): number {
  return Math.round(length * window.devicePixelRatio) / window.devicePixelRatio;
}

/** Returns how far a centred stage has to move to start on a whole pixel. */
export function snapStage(side: number, { width, height }: AreaSize): { readonly x: number; readonly y: number } {
  const shift = (room: number) => {
    const start = Math.max(0, (room - 2 * MARGIN - side) / 2);
    return snapToPixels(start) - start;
  };
  return { x: shift(width), y: shift(height) };
}

/** Returns the scale that fits the stage into its area, at most 1. */
export function fitStage({ width, height }: AreaSize): number {
  const room = Math.min(Math.max(width - 2 * MARGIN, 0), Math.max(height - 2 * MARGIN, 0));
  return room === 0 ? 1 : Math.min(1, room / STAGE_SIDE);
}

// How large the preview stands in its area.
import type { AreaSize } from '@/components/ui';

/** The live preview is laid out at this size, whatever size it shows at. */
export const STAGE_SIDE = 400;
/** Free space around the stage. */
const MARGIN = 32;

export const ZOOM = { min: 25, max: 200, step: 25 } as const;

/** The factor that fits the stage into its area; it never grows beyond its own size. */
export function fitStage({ width, height }: AreaSize): number {
  const room = Math.min(Math.max(width - 2 * MARGIN, 0), Math.max(height - 2 * MARGIN, 0));
  return room === 0 ? 1 : Math.min(1, room / STAGE_SIDE);
}

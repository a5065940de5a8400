import { type ReactNode, useEffect, useState } from 'react';
import type { AreaSize } from '@/components/ui';
import { cn } from '@/lib/utils/cn';
import { STAGE_SIDE, snapStage, snapToPixels } from './stage-size';

export interface StageProps {
  /** 1 shows the stage at its original size. */
  readonly scale: number;
  /** The size of the surrounding area. Zero until measured. */
  readonly area: AreaSize;
  readonly background: string;
  readonly children: ReactNode;
}

/** The square behind the icon, laid out at a fixed size and then scaled. */
export function Stage({ scale, area, background, children }: StageProps) {
  const isReady = area.width > 0 && area.height > 0;
  const isAnimated = useNextFrame(isReady);
  const side = isReady ? snapToPixels(STAGE_SIDE * scale) : 0;
  const { x, y } = snapStage(side, area);
  return (
    <div
      className={cn(
        'm-auto shrink-0',
        !isReady && 'invisible',
        isAnimated && 'transition-[width,height] duration-(--duration-size) ease-move',
      )}
      style={{ width: side, height: side, translate: `${x}px ${y}px` }}
    >
      <div
        data-preview-stage
        className={cn(
          'forced-color-adjust-none relative isolate origin-top-left overflow-hidden shadow-stage',
          isAnimated && 'transition-transform duration-(--duration-size) ease-move',
        )}
        style={{ width: STAGE_SIDE, height: STAGE_SIDE, transform: `scale(${side / STAGE_SIDE})`, background }}
      >
        {children}
      </div>
    </div>
  );
}

/** Turns true one frame after `isOn`, so that the first placement isn't animated. */
function useNextFrame(isOn: boolean): boolean {
  const [wasOn, setWasOn] = useState(false);
  if (wasOn && !isOn) setWasOn(false);
  useEffect(() => {
    if (!isOn) return;
    const frame = requestAnimationFrame(() => setWasOn(true));
    return () => cancelAnimationFrame(frame);
  }, [isOn]);
  return wasOn && isOn;
}

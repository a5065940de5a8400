import { type ReactNode, useEffect, useState } from 'react';
import { cn } from '@/lib/utils/cn';
import { STAGE_SIDE } from './stage-size';

export interface StageProps {
  /** 1 shows it at its own size. */
  readonly scale: number;
  /** False while nobody knows how large it may be. */
  readonly isReady: boolean;
  readonly background: string;
  readonly children: ReactNode;
}

/** The square on which the icon stands, laid out at one size and scaled to another. */
export function Stage({ scale, isReady, background, children }: StageProps) {
  const isAnimated = useNextFrame(isReady);
  const side = isReady ? STAGE_SIDE * scale : 0;
  return (
    <div
      className={cn(
        'm-auto shrink-0',
        !isReady && 'invisible',
        isAnimated && 'transition-[width,height] duration-(--duration-size) ease-move',
      )}
      style={{ width: side, height: side }}
    >
      <div
        data-preview-stage
        className={cn(
          'relative isolate origin-top-left overflow-hidden shadow-stage',
          isAnimated && 'transition-transform duration-(--duration-size) ease-move',
        )}
        style={{ width: STAGE_SIDE, height: STAGE_SIDE, transform: `scale(${scale})`, background }}
      >
        {children}
      </div>
    </div>
  );
}

/** The value of one frame ago when it rises, so that the first placement isn't animated. */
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

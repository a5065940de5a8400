import { type CSSProperties, useCallback, useEffect, useId, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { cn } from '@/lib/utils/cn';
import { type Box, measureHole, placeCard } from './place-card';
import { useTutorial } from './TutorialProvider';
import { TutorialStepCard } from './TutorialStepCard';
import type { TutorialStep } from './tutorial-steps';

const MOVE_MS = 400;

const getWindowSize = () => ({ width: window.innerWidth, height: window.innerHeight });

/** Dims the editor except for the part being explained, and shows the step's card beside it. */
export function TutorialOverlay() {
  const { currentStep } = useTutorial();
  return currentStep && createPortal(<Spotlight step={currentStep} />, document.body);
}

function Spotlight({ step }: { readonly step: TutorialStep }) {
  const { hole, isMoving } = useHole(step);
  const maskId = useId();
  if (!hole) return null;

  const { x, y, width, height } = hole;
  const move = isMoving && 'transition-all duration-400 ease-move';
  const shape = { x, y, width, height, rx: step.spotlightRadius } as CSSProperties;
  const frame = { left: x, top: y, width, height, borderRadius: step.spotlightRadius };

  return (
    <>
      <div className="pointer-events-none fixed inset-0 z-(--z-tutorial-dim)">
        <svg aria-hidden="true" className="absolute inset-0 size-full">
          <mask id={maskId}>
            <rect width="100%" height="100%" fill="white" />
            <rect style={shape} fill="black" className={cn(move)} />
          </mask>
          <rect
            width="100%"
            height="100%"
            fill="black"
            fillOpacity={0.75}
            mask={`url(#${maskId})`}
            className="pointer-events-auto"
          />
        </svg>
        <div
          style={frame}
          className={cn(
            'absolute border-2 border-primary/60 shadow-[0_0_16px_rgb(129_201_233/0.2)]',
            step.highlight === 'pulse' && 'animate-spotlight',
            move,
          )}
        />
      </div>
      <TutorialStepCard step={step} place={placeCard(step.position, hole, getWindowSize())} isMoving={isMoving} />
    </>
  );
}

/** Moves the highlight from step to step, and keeps it on its target when the page scrolls or the window resizes. */
function useHole(step: TutorialStep) {
  const { getTargetRect } = useTutorial();
  const [hole, setHole] = useState<Box | null>(null);
  const [isMoving, setIsMoving] = useState(false);
  const measure = useCallback(
    () => setHole(measureHole(getTargetRect(), step.highlightPadding, getWindowSize())),
    [getTargetRect, step],
  );

  useLayoutEffect(() => {
    measure();
    setIsMoving(true);
    const timer = setTimeout(setIsMoving, MOVE_MS, false);
    return () => clearTimeout(timer);
  }, [measure]);

  useEffect(() => {
    let frame = 0;
    const scheduleMeasure = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    window.addEventListener('scroll', scheduleMeasure, true);
    window.addEventListener('resize', scheduleMeasure);
    return () => {
      cancelAnimationFrame(frame);
      window.removeEventListener('scroll', scheduleMeasure, true);
      window.removeEventListener('resize', scheduleMeasure);
    };
  }, [measure]);

  return { hole, isMoving };
}

import { useLayoutEffect, useRef } from 'react';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { paintLongShadow } from '@/lib/generator/scene/long-shadow-image';
import { STAGE_SIDE } from './stage-size';

/** The compositor draws no icon smaller, and the number of a shadow's copies depends on its canvas. */
const DRAWING_SIDE = 1024;

interface LongShadowProps {
  readonly picture: HTMLImageElement;
  readonly options: ProcessingOptions;
  /** Canvas pixels for each pixel of the stage. */
  readonly density: number;
}

export function LongShadow({ picture, options, density }: LongShadowProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const pixels = STAGE_SIDE * density;
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    context?.clearRect(0, 0, pixels, pixels);
    context?.drawImage(paintLongShadow(picture, options, DRAWING_SIDE, pixels), 0, 0);
  }, [picture, options, pixels]);
  return <canvas ref={canvas} width={pixels} height={pixels} className="size-full" />;
}

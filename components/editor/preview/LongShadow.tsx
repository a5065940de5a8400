import { useLayoutEffect, useRef } from 'react';
import { keepPainted } from '@/components/ui';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { writeIconTransform } from '@/lib/generator/scene/icon-transform';
import { paintLongShadow } from '@/lib/generator/scene/long-shadow-image';
import { STAGE_SIDE } from './stage-size';

/** The compositor's minimum canvas size, on which the number of a shadow's copies depends. */
const MIN_CANVAS_SIDE = 1024;

interface LongShadowProps {
  readonly image: HTMLImageElement;
  readonly options: ProcessingOptions;
  /** Pixels on the screen for each pixel of the stage. */
  readonly density: number;
}

export function LongShadow({ image, options, density }: LongShadowProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const pixels = STAGE_SIDE * (density > 1 ? 2 : 1);
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context) return;
    return keepPainted(context.canvas, () => {
      context.clearRect(0, 0, pixels, pixels);
      paintLongShadow(context, image, options, MIN_CANVAS_SIDE);
    });
  }, [image, pixels, ...listParts(options)]);
  return <canvas ref={canvas} width={pixels} height={pixels} className="size-full" />;
}

/** The parts of a style that the shadow depends on, so that other changes don't repaint it. */
function listParts(options: ProcessingOptions) {
  const { shadow, iconOffset, iconShape, iconBorderRadius, iconAdjustments } = options;
  return [shadow, writeIconTransform(options), iconOffset, iconShape, iconBorderRadius, iconAdjustments.opacity];
}

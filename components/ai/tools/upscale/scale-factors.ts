import type { AreaSize } from '@/components/ui';
import type { AiUpscaleModel } from '@/lib/ai/model-types';

/** The longer side of the largest image that the service makes, in pixels. */
const LARGEST_SIDE = 16_384;

/** "x2" and "2" are the same. */
const parseScaleFactor = (factor: string): number => Number.parseInt(factor.replace('x', ''), 10);

export const formatScaleFactor = (factor: string): string => `${factor.replace('x', '')}x`;

const getLongerSide = ({ width, height }: AreaSize): number => Math.max(width, height);

/** Whether the image, as far as its size is known, is larger than what the model takes. */
export const isTooLargeFor = ({ maxInputResolution }: AiUpscaleModel, size: AreaSize | null): boolean =>
  size !== null && maxInputResolution !== null && getLongerSide(size) > maxInputResolution;

/** Empty when the image can't become any larger; null when the model takes no factor. */
export function listAllowedFactors({ scaleFactors }: AiUpscaleModel, size: AreaSize | null): readonly string[] | null {
  if (!scaleFactors || !size) return scaleFactors;
  // What isn't a number is the service's business.
  return scaleFactors.filter((factor) => !(parseScaleFactor(factor) * getLongerSide(size) > LARGEST_SIDE));
}

/** The wished one where that is possible, else the largest. */
export function chooseFactor(
  { defaultScaleFactor }: AiUpscaleModel,
  allowed: readonly string[] | null,
  wished: string | null,
): string | null {
  const factor = wished ?? defaultScaleFactor;
  if (!allowed || (factor !== null && allowed.includes(factor))) return allowed && factor;
  return allowed.reduce<string | null>(
    (largest, next) => (largest && parseScaleFactor(largest) >= parseScaleFactor(next) ? largest : next),
    null,
  );
}

/** Null when nothing can be said. */
export function getTargetSize(size: AreaSize | null, factor: string | null): AreaSize | null {
  const times = factor === null ? Number.NaN : parseScaleFactor(factor);
  return size && times > 0 ? { width: size.width * times, height: size.height * times } : null;
}

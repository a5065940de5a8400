import type { AreaSize } from '@/components/ui';
import type { AiUpscaleModel } from '@/lib/ai/model-types';

/** The longer side of the largest image that the service makes, in pixels. */
const MAX_SIDE = 16_384;

/** "x2" and "2" are the same. */
const parseScaleFactor = (factor: string): number => Number.parseInt(factor.replace('x', ''), 10);

export const formatScaleFactor = (factor: string): string => `${factor.replace('x', '')}x`;

const getLongerSide = ({ width, height }: AreaSize): number => Math.max(width, height);

/** Whether the image is larger than the model accepts. False while the size is unknown. */
export const isTooLargeFor = ({ maxInputResolution }: AiUpscaleModel, size: AreaSize | null): boolean =>
  size !== null && maxInputResolution !== null && getLongerSide(size) > maxInputResolution;

/** Returns an empty list when the image can't be enlarged any further, and null when the model has no scale factors. */
export function listAllowedFactors({ scaleFactors }: AiUpscaleModel, size: AreaSize | null): readonly string[] | null {
  if (!scaleFactors || !size) return scaleFactors;
  // Only the service can judge factors that aren't numbers.
  return scaleFactors.filter((factor) => !(parseScaleFactor(factor) * getLongerSide(size) > MAX_SIDE));
}

/** Returns the chosen or default factor if it is allowed, else the largest allowed one. Null when there is none. */
export function chooseFactor(
  { defaultScaleFactor }: AiUpscaleModel,
  allowed: readonly string[] | null,
  chosen: string | null,
): string | null {
  const factor = chosen ?? defaultScaleFactor;
  if (!allowed || (factor !== null && allowed.includes(factor))) return allowed && factor;
  return allowed.reduce<string | null>(
    (largest, next) => (largest && parseScaleFactor(largest) >= parseScaleFactor(next) ? largest : next),
    null,
  );
}

/** Returns null when the size or the factor is unknown. */
export function getTargetSize(size: AreaSize | null, factor: string | null): AreaSize | null {
  const multiplier = factor === null ? Number.NaN : parseScaleFactor(factor);
  return size && multiplier > 0 ? { width: size.width * multiplier, height: size.height * multiplier } : null;
}

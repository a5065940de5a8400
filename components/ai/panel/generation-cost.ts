import type { AiGenerationModel } from '@/lib/ai/model-types';
import { getGenerationPrice } from '@/lib/ai/prices';
import { formatCreditUnits } from '@/lib/billing/credit-units';

/** The price of one generation in credits. The service charges no more than this. */
export const generationCostText = (model: AiGenerationModel, imageCount: number, megapixels: number): string =>
  formatCreditUnits(getGenerationPrice(model, imageCount, megapixels));

/**
 * Returns "2 images", for example. The dictionaries only have the plural, which matters in English alone. Japanese and
 * Korean add their counter word to the number without a space.
 */
export function describeImageCount(count: number, images: string): string {
  if (count === 1 && images === 'images') return '1 image';
  return `${count}${/^[枚장]$/.test(images) ? '' : ' '}${images}`;
}

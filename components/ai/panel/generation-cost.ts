import type { AiGenerationModel } from '@/lib/ai/model-types';
import { getGenerationPrice } from '@/lib/ai/prices';
import { formatCreditUnits } from '@/lib/billing/credit-units';

/** Credits for one click. The service takes no more. */
export const generationCostText = (model: AiGenerationModel, imageCount: number, megapixels: number): string =>
  formatCreditUnits(getGenerationPrice(model, imageCount, megapixels));

/**
 * "2 images". The dictionaries have the plural only, which English alone minds, and no number, to which Japanese and Korean
 * add their counter word without a space.
 */
export function describeImageCount(count: number, images: string): string {
  if (count === 1 && images === 'images') return '1 image';
  return `${count}${/^[枚장]$/.test(images) ? '' : ' '}${images}`;
}

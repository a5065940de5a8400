import type { AiGenerationModel } from '@/lib/ai/model-types';
import { getGenerationPrice } from '@/lib/ai/prices';
import { formatCreditUnits } from '@/lib/billing/credit-units';

/** Credits for one click. The service takes no more. */
export const generationCostText = (model: AiGenerationModel, imageCount: number, megapixels: number): string =>
  formatCreditUnits(getGenerationPrice(model, imageCount, megapixels));

/** "2 images". The dictionaries have the plural only, which English alone minds. */
export function describeImageCount(count: number, images: string): string {
  return `${count} ${count === 1 && images === 'images' ? 'image' : images}`;
}

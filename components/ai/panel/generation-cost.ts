import type { AiGenerationModel } from '@/lib/ai/model-types';

/** Credits that the reference images add to each image. */
export function getReferenceCost({ hasDynamicPricing, inputCostPerMegapixel }: AiGenerationModel, megapixels: number) {
  return hasDynamicPricing && inputCostPerMegapixel ? megapixels * inputCostPerMegapixel : 0;
}

/** Credits for one click. The service has the last word. */
export function generationCostText(model: AiGenerationModel, imageCount: number, megapixels: number): string {
  return (imageCount * (model.costMultiplier + getReferenceCost(model, megapixels))).toFixed(2);
}

/** "2 images". The dictionaries have the plural only, which English alone minds. */
export function describeImageCount(count: number, images: string): string {
  return `${count} ${count === 1 && images === 'images' ? 'image' : images}`;
}

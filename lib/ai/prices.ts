// Prices of requests in hundredths of a credit. Requests include the price, and the service charges no more.
import { costMultiplierToCreditUnits } from '../billing/credit-units';
import type { AiGenerationModel, AiSegmentationModel } from './model-types';

/** Credits that the reference images add to each image. */
export const getReferenceCost = (
  { hasDynamicPricing, inputCostPerMegapixel = 0 }: AiGenerationModel,
  megapixels: number,
): number => (hasDynamicPricing ? Math.max(megapixels, 0) * inputCostPerMegapixel : 0);

/** The price of each image is rounded up separately. */
export const getGenerationPrice = (model: AiGenerationModel, imageCount: number, megapixels: number): number =>
  imageCount * costMultiplierToCreditUnits(model.costMultiplier + getReferenceCost(model, megapixels));

export const getSegmentationPrice = ({ baseCost, perLayerCost }: AiSegmentationModel, layerCount: number): number =>
  baseCost + layerCount * perLayerCost;

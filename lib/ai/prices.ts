// What a request costs, in hundredths of a credit. Buttons show it, orders carry it, and the service takes no more.
import { costMultiplierToCreditUnits } from '../billing/credit-units';
import type { AiGenerationModel, AiSegmentationModel } from './model-types';

/** Credits that the reference images add to each image. */
export const getReferenceCost = (
  { hasDynamicPricing, inputCostPerMegapixel = 0 }: AiGenerationModel,
  megapixels: number,
): number => (hasDynamicPricing ? Math.max(megapixels, 0) * inputCostPerMegapixel : 0);

/** Each image is rounded up by itself. */
export const getGenerationPrice = (model: AiGenerationModel, imageCount: number, megapixels: number): number =>
  imageCount * costMultiplierToCreditUnits(model.costMultiplier + getReferenceCost(model, megapixels));

export const getSegmentationPrice = ({ baseCost, perLayerCost }: AiSegmentationModel, layerCount: number): number =>
  baseCost + layerCount * perLayerCost;

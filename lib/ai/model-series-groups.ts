import type { AiModelSeries } from './model-types';

export interface ModelSeriesVariant {
  /** The id of the model. */
  readonly id: string;
  readonly label: string;
  /** Credits for each image. */
  readonly costMultiplier: number;
  readonly description: string;
}

/** A series of models, or a single model without a series. */
export interface ModelSeriesGroup {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** Never empty. */
  readonly variants: readonly ModelSeriesVariant[];
}

interface PricedModel {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly costMultiplier: number;
}

/** Groups models for a picker: first the series, then the models without one, in the order of the list. */
export function groupModelsIntoSeries(
  models: readonly PricedModel[],
  seriesTable: readonly AiModelSeries[],
): ModelSeriesGroup[] {
  const modelsById = new Map(models.map((model) => [model.id, model]));
  const series = seriesTable.map(({ seriesId, seriesName, seriesDescription, modelIds, variantLabels }) => ({
    id: seriesId,
    name: seriesName,
    description: seriesDescription,
    variants: modelIds.flatMap((id) => {
      const model = modelsById.get(id);
      return model ? [toVariant(model, variantLabels[id])] : [];
    }),
  }));
  const taken = new Set(seriesTable.flatMap(({ modelIds }) => modelIds));
  const others = models
    .filter(({ id }) => !taken.has(id))
    .map((model) => ({
      id: model.id,
      name: model.name,
      description: model.description,
      variants: [toVariant(model)],
    }));
  return [...series.filter(({ variants }) => variants.length > 0), ...others];
}

function toVariant({ id, name, costMultiplier, description }: PricedModel, label?: string): ModelSeriesVariant {
  return { id, label: label || name, costMultiplier, description };
}

/** "2.25x", or "1.25-12.5x" for models of different prices. */
export function formatCostRange(models: readonly { readonly costMultiplier: number }[]): string {
  // The service can send rounding errors such as 0.15000000000000002.
  const costs = models.map(({ costMultiplier }) => Number(costMultiplier.toFixed(4)));
  const lowest = Math.min(...costs);
  const highest = Math.max(...costs);
  return lowest === highest ? `${lowest}x` : `${lowest}-${highest}x`;
}

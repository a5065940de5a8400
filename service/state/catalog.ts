// The models and their prices.

export interface GenerationModel {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly costMultiplier: number;
  readonly supportsReferenceImages: boolean;
  readonly hasDynamicPricing: boolean;
  readonly inputCostPerMegapixel?: number;
}

export const getCatalog = () => ({
  schemaVersion: 1,
  generation: [
    {
      id: 'gpt-image-2.6-sunburst-medium',
      name: 'Sunburst',
      description: 'For most icons.',
      costMultiplier: 1,
      supportsReferenceImages: true,
      hasDynamicPricing: false,
    },
  ] satisfies GenerationModel[],
  edit: [],
  vectorize: [],
  segmentation: [],
  upscale: [],
  defaults: { generation: 'gpt-image-2.6-sunburst-medium', edit: '', vectorize: '', segmentation: '', upscale: '' },
});

export const toCreditUnits = (credits: number): number => Math.round(credits * 100);

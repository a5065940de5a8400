// What the application knows of a model that the service runs. Prices are credits for each image, unless the
// field says hundredths.

export const AI_MODEL_KINDS = ['generation', 'edit', 'vectorize', 'segmentation', 'upscale'] as const;
export type AiModelKind = (typeof AI_MODEL_KINDS)[number];

interface ModelEntry {
  /** What the service is asked for, and what results keep. */
  readonly id: string;
  readonly name: string;
  readonly description: string;
}

export interface AiGenerationModel extends ModelEntry {
  readonly costMultiplier: number;
  readonly supportsReferenceImages: boolean;
  /** For each request. Without it there is no limit. */
  readonly maxReferenceImages?: number;
  /** Whether reference images add to the price. */
  readonly hasDynamicPricing?: boolean;
  /** Added for each image and megapixel of references when the pricing is dynamic. */
  readonly inputCostPerMegapixel?: number;
  /** Whether the model can search the web while it generates. */
  readonly supportsRealtimeSearching?: boolean;
}

export interface AiEditModel extends ModelEntry {
  readonly costMultiplier: number;
  readonly maxInputImages: number;
  readonly outputFormats: readonly string[];
}

export interface AiVectorizeModel extends ModelEntry {
  readonly provider: 'replicate';
  /** Hundredths of a credit. */
  readonly costCredits: number;
  readonly outputFormat: 'svg';
}

/** Takes an image apart into layers. */
export interface AiSegmentationModel extends ModelEntry {
  /** Hundredths of a credit. */
  readonly baseCost: number;
  /** Hundredths of a credit. */
  readonly perLayerCost: number;
  readonly minLayers: number;
  readonly maxLayers: number;
  readonly defaultLayers: number;
}

export interface AiUpscaleModel extends ModelEntry {
  readonly costMultiplier: number;
  /** Whole numbers, some with an "x" before them; null when the model takes no factor. */
  readonly scaleFactors: readonly string[] | null;
  readonly defaultScaleFactor: string | null;
  /** Longer side of the largest image that it takes, in pixels. */
  readonly maxInputResolution: number | null;
}

interface ModelEntries {
  readonly generation: AiGenerationModel;
  readonly edit: AiEditModel;
  readonly vectorize: AiVectorizeModel;
  readonly segmentation: AiSegmentationModel;
  readonly upscale: AiUpscaleModel;
}

export type AiModelEntry<Kind extends AiModelKind = AiModelKind> = ModelEntries[Kind];

/** As the built-in tables hold it: with the hosting provider's name for the model. */
export type BuiltInModel<Kind extends AiModelKind> = AiModelEntry<Kind> & { readonly replicateId: string };

/** The models on offer. A kind without a list has no valid one; a list is never empty. */
export type AiModelCatalog = {
  readonly schemaVersion?: number;
  /** Model ids, which may be missing from their lists. */
  readonly defaults?: { readonly [Kind in AiModelKind]?: string };
} & { readonly [Kind in AiModelKind]?: readonly AiModelEntry<Kind>[] };

/** Closely related models that a picker shows as one choice with variants. */
export interface AiModelSeries {
  /** Can also be the id of a model, even of one that doesn't belong to the series. */
  readonly seriesId: string;
  readonly seriesName: string;
  readonly seriesDescription: string;
  /** In the order of the variants. */
  readonly modelIds: readonly string[];
  /** By model id. */
  readonly variantLabels: Readonly<Record<string, string>>;
}

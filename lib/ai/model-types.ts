// The AI models that the service runs. Prices are in credits for each image, unless the field says hundredths.

export const AI_MODEL_KINDS = ['generation', 'edit', 'vectorize', 'segmentation', 'upscale'] as const;
export type AiModelKind = (typeof AI_MODEL_KINDS)[number];

interface ModelEntry {
  /** Sent with requests and stored with results. */
  readonly id: string;
  readonly name: string;
  readonly description: string;
}

export interface AiGenerationModel extends ModelEntry {
  readonly costMultiplier: number;
  readonly supportsReferenceImages: boolean;
  /** The limit for each request; no limit when absent. */
  readonly maxReferenceImages?: number;
  /** Whether reference images add to the price. */
  readonly hasDynamicPricing?: boolean;
  /** Credits added to each image for every megapixel of references, if `hasDynamicPricing` is set. */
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

/** Splits an image into layers. */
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
  /** Whole numbers, some prefixed with "x"; null when the model has no scale factor. */
  readonly scaleFactors: readonly string[] | null;
  readonly defaultScaleFactor: string | null;
  /** The longer side of the largest accepted image, in pixels. */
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

/** An entry of the built-in tables, with the hosting provider's name for the model. */
export type BuiltInModel<Kind extends AiModelKind> = AiModelEntry<Kind> & { readonly replicateId: string };

/** The models on offer. Kinds without a valid list are absent, so lists are never empty. */
export type AiModelCatalog = {
  readonly schemaVersion?: number;
  /** Ids of the default models, which may be missing from their lists. */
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
  /** Keyed by model id. */
  readonly variantLabels: Readonly<Record<string, string>>;
}

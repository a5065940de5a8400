/*
 * Defines the models for vectorizing, layer separation and upscaling, each in a table of its own
 * keyed by id. The three kinds state their price in different fields: a fixed number of credits, a
 * base with an amount per layer, or a multiplier. Only the upscale table has a retired model, so
 * it holds five entries for four models on offer.
 */
import { buildModelTable } from './model-table';
import type { BuiltInModel } from './model-types';

export const AI_VECTORIZE_MODELS = buildModelTable<BuiltInModel<'vectorize'>>([
  {
    id: 'recraft-vectorize',
    name: 'Recraft',
    description: 'AI-powered raster to SVG vectorization',
    replicateId: 'recraft-ai/recraft-vectorize',
    provider: 'replicate',
    costCredits: 25,
    outputFormat: 'svg',
  },
]);

/**
 * The default number of layers has to lie between minLayers and maxLayers. With 9 instead of 4,
 * parseAiModelCatalog would reject the list.
 */
export const AI_SEGMENTATION_MODELS = buildModelTable<BuiltInModel<'segmentation'>>([
  {
    id: 'qwen-image-layered',
    name: 'Qwen Image Layered',
    description: 'AI-powered semantic image decomposition into layers',
    replicateId: 'qwen/qwen-image-layered',
    baseCost: 75,
    perLayerCost: 25,
    minLayers: 2,
    maxLayers: 8,
    defaultLayers: 4,
  },
]);

/**
 * Scale factors are strings, so a comparison with the number 2 finds nothing. A model without
 * selectable factors has null for both scaleFactors and defaultScaleFactor; otherwise the default
 * is one of the listed factors. The retired google-upscaler needs a successor among these four
 * rows, or the module throws while loading.
 */
export const AI_UPSCALE_MODELS = buildModelTable<BuiltInModel<'upscale'>>(
  [
    {
      id: 'real-esrgan',
      name: 'Real-ESRGAN',
      description: 'Fast and efficient with flexible scales',
      replicateId: 'nightmareai/real-esrgan',
      costMultiplier: 0.05,
      scaleFactors: ['2', '3', '4'],
      defaultScaleFactor: '2',
      maxInputResolution: 1440,
    },
    {
      id: 'recraft-crisp-upscale',
      name: 'Recraft Crisp',
      description: 'Sharp, detailed upscaling for clean images',
      replicateId: 'recraft-ai/recraft-crisp-upscale',
      costMultiplier: 0.15,
      scaleFactors: null,
      defaultScaleFactor: null,
      maxInputResolution: null,
    },
    {
      id: 'recraft-creative-upscale',
      name: 'Recraft Creative',
      description: 'Artistic upscaling with enhanced details',
      replicateId: 'recraft-ai/recraft-creative-upscale',
      costMultiplier: 0.15,
      scaleFactors: null,
      defaultScaleFactor: null,
      maxInputResolution: null,
    },
    {
      id: 'topaz-upscale',
      name: 'Topaz Labs',
      description: 'Professional-grade upscaling with AI enhancement',
      replicateId: 'topazlabs/image-upscale',
      costMultiplier: 2,
      scaleFactors: ['2', '4'],
      defaultScaleFactor: '2',
      maxInputResolution: null,
    },
  ],
  { 'google-upscaler': 'Google Upscaler' },
);

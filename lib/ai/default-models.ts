import type { AiModelKind } from './model-types';

export const DEFAULT_MODEL_IDS = {
  generation: 'gpt-image-2.6-sunburst-medium',
  edit: 'gpt-image-2.6-sunburst-medium',
  vectorize: 'recraft-vectorize',
  segmentation: 'qwen-image-layered',
  upscale: 'real-esrgan',
} as const satisfies Record<AiModelKind, string>;

export const getDefaultGenerationModelId = (): string => DEFAULT_MODEL_IDS.generation;
export const getDefaultEditModelId = (): string => DEFAULT_MODEL_IDS.edit;
export const getDefaultVectorizeModelId = (): string => DEFAULT_MODEL_IDS.vectorize;
export const getDefaultSegmentationModelId = (): string => DEFAULT_MODEL_IDS.segmentation;
export const getDefaultUpscaleModelId = (): string => DEFAULT_MODEL_IDS.upscale;

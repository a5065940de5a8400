/*
 * Answers questions about model ids from the tables: which ids are on offer for each kind, and
 * what a model is called. The lists leave out retired ids, while the name lookup includes them.
 */
import { AI_EDIT_MODELS } from './edit-models';
import { AI_GENERATION_MODELS } from './generation-models';
import { AI_SEGMENTATION_MODELS, AI_UPSCALE_MODELS, AI_VECTORIZE_MODELS } from './image-tool-models';
import { isCurrentModelId } from './retired-models';

export const getGenerationModelIds = (): string[] => [...AI_GENERATION_MODELS.keys()].filter(isCurrentModelId);
export const getEditModelIds = (): string[] => [...AI_EDIT_MODELS.keys()].filter(isCurrentModelId);
export const getUpscaleModelIds = (): string[] => [...AI_UPSCALE_MODELS.keys()].filter(isCurrentModelId);
/**
 * This table and the one for segmentation are built without retired names, so their keys need no
 * filter.
 */
export const getVectorizeModelIds = (): string[] => [...AI_VECTORIZE_MODELS.keys()];
export const getSegmentationModelIds = (): string[] => [...AI_SEGMENTATION_MODELS.keys()];

/** Returns the name of a current or retired model. Unknown ids are returned unchanged. */
export function getAiModelDisplayName<Value>(modelId: Value): Value | string {
  if (typeof modelId !== 'string') return modelId;
  // Generation and edit models share ids, and the first table with a match gives the name.
  const model =
    AI_GENERATION_MODELS.get(modelId) ??
    AI_EDIT_MODELS.get(modelId) ??
    AI_VECTORIZE_MODELS.get(modelId) ??
    AI_SEGMENTATION_MODELS.get(modelId) ??
    AI_UPSCALE_MODELS.get(modelId);
  return model?.name ?? modelId;
}

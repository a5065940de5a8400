import { isRecord } from '../utils/records';
import {
  AI_MODEL_KINDS,
  type AiEditModel,
  type AiGenerationModel,
  type AiModelCatalog,
  type AiSegmentationModel,
  type AiUpscaleModel,
  type AiVectorizeModel,
} from './model-types';
import { isCurrentModelId } from './retired-models';

/**
 * Validates the service's model catalogue. A single invalid entry discards its whole list, because a partial list would
 * silently hide models. Unknown fields of models are kept.
 */
export function parseAiModelCatalog(value: unknown): AiModelCatalog {
  if (!isRecord(value)) return {};
  const generation = readList(value.generation, isGenerationModel)?.filter(isOffered);
  const edit = readList(value.edit, isEditModel)?.filter(isOffered);
  const vectorize = readList(value.vectorize, isVectorizeModel);
  const segmentation = readList(value.segmentation, isSegmentationModel);
  const upscale = readList(value.upscale, isUpscaleModel)?.filter(isOffered);
  return {
    ...(isNumber(value.schemaVersion) && { schemaVersion: value.schemaVersion }),
    ...(generation?.length && { generation }),
    ...(edit?.length && { edit }),
    ...(vectorize && { vectorize }),
    ...(segmentation && { segmentation }),
    ...(upscale?.length && { upscale }),
    ...(isRecord(value.defaults) && { defaults: readDefaults(value.defaults) }),
  };
}

function readDefaults(value: Record<string, unknown>): AiModelCatalog['defaults'] {
  const defaults = AI_MODEL_KINDS.map((kind) => [kind, value[kind]]);
  return Object.fromEntries(defaults.filter(([, id]) => typeof id === 'string' && isCurrentModelId(id)));
}

/** Returns the list unchanged if all entries are valid and no id is repeated. */
function readList<Model extends { readonly id: string }>(
  value: unknown,
  isModel: (entry: unknown) => entry is Model,
): readonly Model[] | undefined {
  if (!Array.isArray(value) || value.length === 0 || !value.every(isModel)) return undefined;
  const models: readonly Model[] = value;
  return new Set(models.map(({ id }) => id)).size === models.length ? models : undefined;
}

const isOffered = ({ id }: { readonly id: string }) => isCurrentModelId(id);

function isGenerationModel(value: unknown): value is AiGenerationModel {
  return (
    isModelEntry(value) &&
    isAmount(value.costMultiplier) &&
    typeof value.supportsReferenceImages === 'boolean' &&
    typeof value.hasDynamicPricing === 'boolean' &&
    (value.maxReferenceImages === undefined || isNumber(value.maxReferenceImages)) &&
    (value.inputCostPerMegapixel === undefined || isNumber(value.inputCostPerMegapixel)) &&
    (value.supportsRealtimeSearching === undefined || typeof value.supportsRealtimeSearching === 'boolean')
  );
}

function isEditModel(value: unknown): value is AiEditModel {
  return (
    isModelEntry(value) &&
    isAmount(value.costMultiplier) &&
    isNumber(value.maxInputImages) &&
    value.maxInputImages >= 1 &&
    isTextList(value.outputFormats)
  );
}

function isVectorizeModel(value: unknown): value is AiVectorizeModel {
  return (
    isModelEntry(value) && value.provider === 'replicate' && isAmount(value.costCredits) && value.outputFormat === 'svg'
  );
}

function isSegmentationModel(value: unknown): value is AiSegmentationModel {
  if (!isModelEntry(value)) return false;
  const { baseCost, perLayerCost, minLayers, maxLayers, defaultLayers } = value;
  return (
    isAmount(baseCost) &&
    isAmount(perLayerCost) &&
    isNumber(minLayers) &&
    isNumber(maxLayers) &&
    isNumber(defaultLayers) &&
    minLayers >= 1 &&
    minLayers <= defaultLayers &&
    defaultLayers <= maxLayers
  );
}

function isUpscaleModel(value: unknown): value is AiUpscaleModel {
  if (!isModelEntry(value)) return false;
  const { costMultiplier, scaleFactors, defaultScaleFactor, maxInputResolution } = value;
  return (
    isAmount(costMultiplier) &&
    (scaleFactors === null || (isTextList(scaleFactors) && scaleFactors.length > 0)) &&
    (defaultScaleFactor === null || typeof defaultScaleFactor === 'string') &&
    (maxInputResolution === null || isNumber(maxInputResolution))
  );
}

/** Checks the fields that all kinds share. */
function isModelEntry(value: unknown): value is Record<string, unknown> {
  if (!isRecord(value)) return false;
  const { id, name, description } = value;
  return (
    typeof id === 'string' &&
    id !== '' &&
    id === id.trim() &&
    typeof name === 'string' &&
    name.trim() !== '' &&
    typeof description === 'string'
  );
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);
const isAmount = (value: unknown): value is number => isNumber(value) && value >= 0;
const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((item) => typeof item === 'string');

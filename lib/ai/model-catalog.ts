/*
 * Derives the built-in catalogue from the model tables and picks a valid model from a catalogue's
 * list. Each list leaves out retired models and the replicateId, so entries have the form that the
 * parser accepts from the service.
 */
import { DEFAULT_MODEL_IDS } from './default-models';
import { AI_EDIT_MODELS } from './edit-models';
import { AI_GENERATION_MODELS } from './generation-models';
import { AI_SEGMENTATION_MODELS, AI_UPSCALE_MODELS, AI_VECTORIZE_MODELS } from './image-tool-models';
import type { AiModelCatalog, AiModelKind, BuiltInModel } from './model-types';
import { isCurrentModelId } from './retired-models';

/** The catalogue to use when the service's own isn't available. Each call returns a new copy. */
export function getBuiltInAiModelCatalog(): Required<AiModelCatalog> {
  return {
    schemaVersion: 1,
    generation: listOffered(AI_GENERATION_MODELS).map((model) => ({ ...model, hasDynamicPricing: false })),
    edit: listOffered(AI_EDIT_MODELS),
    vectorize: listOffered(AI_VECTORIZE_MODELS),
    segmentation: listOffered(AI_SEGMENTATION_MODELS),
    upscale: listOffered(AI_UPSCALE_MODELS),
    defaults: { ...DEFAULT_MODEL_IDS },
  };
}

/**
 * Works on a clone because rows hold nested values such as scaleFactors. With a shallow copy, a
 * caller that changes its catalogue would change the shared table as well.
 */
function listOffered<Model extends BuiltInModel<AiModelKind>>(table: ReadonlyMap<string, Model>) {
  return [...table.values()]
    .filter(({ id }) => isCurrentModelId(id))
    .map((model) => {
      const { replicateId: _, ...entry } = structuredClone(model);
      return entry;
    });
}

/** Returns the current model if it is listed, else the preferred default, else the first model. */
export function chooseCatalogModelId(
  current: string | null | undefined,
  models: readonly { readonly id: string }[],
  preferredDefault: string | null | undefined,
): string | undefined {
  // An id that isn't in the list counts as not chosen. A stored selection of a withdrawn model
  // thus falls through to the default and then to the first entry.
  const isListed = (id: string | null | undefined) => models.some((model) => model.id === id);
  if (current && isListed(current)) return current;
  if (preferredDefault && isListed(preferredDefault)) return preferredDefault;
  return models[0]?.id;
}

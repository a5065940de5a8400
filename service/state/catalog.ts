// The available AI models. Tests can change their prices.

import { getBuiltInAiModelCatalog } from '@/lib/ai/model-catalog';
import type { AiModelCatalog, AiModelEntry, AiModelKind } from '@/lib/ai/model-types';
import { costMultiplierToCreditUnits } from '@/lib/billing/credit-units';
import { badRequest } from '../server/refusal';

const KINDS = ['generation', 'edit', 'vectorize', 'segmentation', 'upscale'] as const satisfies readonly AiModelKind[];

export class Catalog {
  models: Required<AiModelCatalog> = getBuiltInAiModelCatalog();

  /** The requested model, or the default of its kind. */
  choose<Kind extends AiModelKind>(kind: Kind, requestedId: string | undefined): AiModelEntry<Kind> {
    const id = requestedId ?? this.models.defaults[kind];
    const lists: { readonly [Name in AiModelKind]: readonly AiModelEntry<Name>[] } = this.models;
    const model = lists[kind].find((candidate) => candidate.id === id);
    if (!model) throw badRequest('This model is not available. Please choose another one.');
    return model;
  }

  setPrice(modelId: string, costMultiplier: number): void {
    const units = costMultiplierToCreditUnits(costMultiplier);
    const reprice = <Entry extends { readonly id: string }>(list: readonly Entry[], price: Partial<Entry>) =>
      list.map((model) => (model.id === modelId ? { ...model, ...price } : model));
    const { generation, edit, vectorize, segmentation, upscale } = this.models;
    if (!KINDS.some((kind) => this.models[kind].some(({ id }) => id === modelId))) {
      throw new Error(`There is no model "${modelId}".`);
    }
    this.models = {
      ...this.models,
      generation: reprice(generation, { costMultiplier }),
      edit: reprice(edit, { costMultiplier }),
      vectorize: reprice(vectorize, { costCredits: units }),
      segmentation: reprice(segmentation, { baseCost: units }),
      upscale: reprice(upscale, { costMultiplier }),
    };
  }
}

import { RETIRED_MODEL_REPLACEMENTS } from './retired-models';

/**
 * All models of one kind by id. Retired models keep their names and copy the other fields from their successors, so
 * that they always have a price.
 */
export function buildModelTable<Model extends { readonly id: string; readonly name: string }>(
  current: readonly Model[],
  retiredNames: Readonly<Record<string, string>> = {},
): ReadonlyMap<string, Model> {
  const retired = Object.entries(retiredNames).map(([id, name]): Model => {
    const successor = current.find((model) => model.id === RETIRED_MODEL_REPLACEMENTS.get(id));
    if (!successor) throw new Error(`The retired model ${id} has no successor in its table`);
    return { ...successor, id, name };
  });
  return new Map([...retired, ...current].map((model) => [model.id, model]));
}

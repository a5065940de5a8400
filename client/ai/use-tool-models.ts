import { useEffect, useState } from 'react';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { DEFAULT_MODEL_IDS } from '@/lib/ai/default-models';
import { chooseCatalogModelId, getBuiltInAiModelCatalog } from '@/lib/ai/model-catalog';
import type { AiModelEntry, AiModelKind } from '@/lib/ai/model-types';
import { followModelCatalog } from './model-catalog';

export interface ToolModels<Kind extends AiModelKind> {
  readonly models: readonly AiModelEntry<Kind>[];
  readonly model: AiModelEntry<Kind> | undefined;
  readonly selectModel: (id: string) => void;
  /** Set on the desktop until the service has listed its models, or failed to. */
  readonly isLoading: boolean;
}

type ModelLists = { readonly [Kind in AiModelKind]?: readonly AiModelEntry<Kind>[] };

const getBuiltInList = <Kind extends AiModelKind>(kind: Kind): readonly AiModelEntry<Kind>[] => {
  const lists: ModelLists = getBuiltInAiModelCatalog();
  return lists[kind] ?? [];
};

/** The models that a tool's dialog offers: the built-in ones until the service's catalogue is loaded. */
export function useToolModels<Kind extends AiModelKind>(
  kind: Kind,
  dialogName: string,
  getInitialId: () => string = () => DEFAULT_MODEL_IDS[kind],
): ToolModels<Kind> {
  const [models, setModels] = useState(() => getBuiltInList(kind));
  const [selectedId, selectModel] = useState(getInitialId);
  const [isLoading, setIsLoading] = useState(isDesktopRuntime);

  useEffect(() => {
    const handleFailure = (error: unknown) => {
      console.warn(`[${dialogName}] Failed to load model catalog:`, error);
      setIsLoading(false);
    };
    return followModelCatalog({
      onCatalog: (catalog) => {
        const lists: ModelLists = catalog;
        const listed = lists[kind];
        if (!listed) return handleFailure(new Error(`Model catalog has no valid ${kind} list`));
        setModels(listed);
        selectModel((current) => chooseCatalogModelId(current, listed, catalog.defaults?.[kind]) ?? current);
        setIsLoading(false);
      },
      onFailure: handleFailure,
    });
  }, [kind, dialogName]);

  return { models, model: models.find(({ id }) => id === selectedId) ?? models[0], selectModel, isLoading };
}

import { useEffect, useState } from 'react';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { getDefaultGenerationModelId } from '@/lib/ai/default-models';
import { chooseCatalogModelId, getBuiltInAiModelCatalog } from '@/lib/ai/model-catalog';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { upgradeLegacyModelId } from '@/lib/ai/retired-models';
import { useGeneratorStore } from '@/stores/generator';
import { followModelCatalog } from './model-catalog';

interface ModelList {
  readonly models: readonly AiGenerationModel[];
  readonly defaultId: string;
}

export interface GenerationModels extends ModelList {
  /** The selected model. */
  readonly model: AiGenerationModel | undefined;
  /** Set on the desktop until the service has listed its models, or failed to. */
  readonly isLoading: boolean;
}

/** The models for new icons. Makes sure that the selected one is among them. */
export function useGenerationModels(): GenerationModels {
  const [list, setList] = useState<ModelList>(getBuiltInList);
  const [isLoading, setIsLoading] = useState(isDesktopRuntime);
  const selectedModel = useGeneratorStore((state) => state.selectedModel);
  const areSettingsLoaded = useGeneratorStore((state) => state.settingsLoaded);

  useEffect(() => {
    const handleFailure = (error: unknown) => {
      console.error('Failed to fetch AI models:', error);
      setIsLoading(false);
    };
    return followModelCatalog({
      onCatalog: ({ generation: models, defaults }) => {
        const defaultId = models && chooseCatalogModelId(defaults?.generation, models, null);
        if (!defaultId) return handleFailure(new Error('Model catalog has no valid generation list'));
        setList({ models, defaultId });
        setIsLoading(false);
      },
      onFailure: handleFailure,
    });
  }, []);

  useEffect(() => {
    if (isLoading || !areSettingsLoaded) return;
    const listed = chooseCatalogModelId(upgradeLegacyModelId(selectedModel), list.models, list.defaultId);
    if (listed && listed !== selectedModel) useGeneratorStore.getState().setSelectedModel(listed);
  }, [isLoading, areSettingsLoaded, list, selectedModel]);

  const model = list.models.find(({ id }) => id === selectedModel) ?? list.models[0];
  return { ...list, model, isLoading };
}

const getBuiltInList = (): ModelList => ({
  models: getBuiltInAiModelCatalog().generation,
  defaultId: getDefaultGenerationModelId(),
});

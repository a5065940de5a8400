import { useEffect } from 'react';
import { type ToolModels, useToolModels } from '@/client/ai/use-tool-models';
import { getDefaultEditModelId } from '@/lib/ai/default-models';
import { getBuiltInAiModelCatalog } from '@/lib/ai/model-catalog';
import { upgradeLegacyModelId } from '@/lib/ai/retired-models';
import { readUserEntry, writeUserEntry } from '@/stores/user-entries';

const STORAGE_KEY = 'ai_edit_model';

/** Remembers the chosen model on this device, separately for each user. */
export function useEditModels(): ToolModels<'edit'> {
  const models = useToolModels('edit', 'AIEditDialog', getInitialEditModelId);
  const id = models.model?.id;
  useEffect(() => {
    try {
      if (id) writeUserEntry(STORAGE_KEY, id);
    } catch (error) {
      console.warn('Failed to save the selected edit model:', error);
    }
  }, [id]);
  return models;
}

function getInitialEditModelId(): string {
  const stored = upgradeLegacyModelId(readUserEntry(STORAGE_KEY));
  const isListed = getBuiltInAiModelCatalog().edit.some(({ id }) => id === stored);
  return stored && isListed ? stored : getDefaultEditModelId();
}

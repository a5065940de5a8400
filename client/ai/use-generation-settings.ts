import { useEffect, useRef } from 'react';
import { getMaxBatchSize } from '@/lib/billing/ai-limits';
import { useGeneratorStore } from '@/stores/generator';
import { loadGenerationSettings } from './generation-settings';
import { retryUntilDone } from './retry-until-done';

const store = useGeneratorStore.getState;
const GUEST_BATCH_SIZE = 2;

/** Loads the user's stored settings into the panel. Choices that the user has made in the meantime are kept. */
export function useGenerationSettings(userId: string | null): void {
  const lastUserId = useRef(userId);
  useEffect(() => {
    if (lastUserId.current !== userId) resetSettings();
    lastUserId.current = userId;
    store().setMaxBatchSize(userId ? getMaxBatchSize() : GUEST_BATCH_SIZE);
    const before = store();
    let isWanted = true;
    let isLoaded = false;
    const load = async () => {
      try {
        const { preferredModel, batchSize } = await loadGenerationSettings(userId !== null);
        if (!isWanted || isLoaded) return true;
        isLoaded = true;
        const { selectedModel, batchSize: shownSize, maxBatchSize } = store();
        if (preferredModel && selectedModel === before.selectedModel) store().setSelectedModel(preferredModel);
        if (batchSize && shownSize === before.batchSize) store().setBatchSize(Math.min(batchSize, maxBatchSize));
        return true;
      } catch (error) {
        console.error('Failed to load AI settings', error);
        return false;
      } finally {
        if (isWanted) store().setSettingsLoaded(true);
      }
    };
    const start = () => void retryUntilDone(load, () => isWanted && !isLoaded);
    start();
    window.addEventListener('online', start); // by then, the retries may have ended
    return () => {
      isWanted = false;
      window.removeEventListener('online', start);
    };
  }, [userId]);
}

/** Drops the previous user's choices. */
function resetSettings() {
  const { selectedModel, batchSize } = useGeneratorStore.getInitialState();
  store().setSelectedModel(selectedModel);
  store().setBatchSize(batchSize);
}

import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { AiModelCatalog } from '@/lib/ai/model-types';
import { parseAiModelCatalog } from '@/lib/ai/parse-model-catalog';

/** What the service offers now. Rejects when it can't be asked. */
export async function loadAiModelCatalog(): Promise<AiModelCatalog> {
  const response = await universalFetch('/api/ai/models');
  if (!response.ok) throw new Error(`Model catalog request failed: ${response.status}`);
  return parseAiModelCatalog(await response.json());
}

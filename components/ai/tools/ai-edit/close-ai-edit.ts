import { dispatchAiResultsUpdated } from '@/client/ai/result-events';
import { touchMaterialLastUsed } from '@/client/materials/touch-material';
import { waitForLocalCopy } from '../wait-for-local-copy';
import type { AiEdit } from './ai-edit';

/** Passes the selected image on, if it was made since the dialog opened. */
export async function selectNewResult(edit: AiEdit, onSelect: (url: string, id: string) => void): Promise<void> {
  const result = edit.findNewResult();
  if (!result) return;
  const material = await waitForLocalCopy(edit.keepIteration(result));
  if (!edit.account.isCurrent()) return;
  onSelect(material?.assetUrl ?? result.url, result.id);
  touchMaterialLastUsed(result.id, 'ai');
  dispatchAiResultsUpdated({ selectImageId: result.id });
}

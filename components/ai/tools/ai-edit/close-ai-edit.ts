import { dispatchAiResultsUpdated } from '@/client/ai/result-events';
import { touchMaterialLastUsed } from '@/client/materials/touch-material';
import type { AiEdit } from './ai-edit';

/** A slow service isn't waited for any longer: the image is on its way all the same. */
const LONGEST_WAIT_MS = 2000;

/** Hands the selected image on, if it was made since the dialog opened. */
export async function handOnNewResult(edit: AiEdit, onSelect: (url: string, id: string) => void): Promise<void> {
  const result = edit.findNewResult();
  if (!result) return;
  const patience = new Promise<null>((resolve) => setTimeout(resolve, LONGEST_WAIT_MS, null));
  const material = await Promise.race([edit.keepIteration(result), patience]);
  if (!edit.account.isCurrent()) return;
  onSelect(material?.assetUrl ?? result.url, result.id);
  touchMaterialLastUsed(result.id, 'ai');
  dispatchAiResultsUpdated({ selectImageId: result.id });
}

import type { AiJobEnd } from '@/client/ai/order-job';
import type { DesktopMaterial } from '@/desktop/shared/materials';

/** A slow service isn't waited for any longer: the image is on its way all the same. */
const LONGEST_WAIT_MS = 2000;

/** The copy of a result on this device, by which the editor and its lists know it. Null when there is none so soon. */
export function awaitCopy(kept: AiJobEnd['kept']): Promise<DesktopMaterial | null> {
  const patience = new Promise<null>((resolve) => setTimeout(resolve, LONGEST_WAIT_MS, null));
  return Promise.race([kept, patience]);
}

import type { AiJobEnd } from '@/client/ai/order-job';
import type { DesktopMaterial } from '@/desktop/shared/materials';

/** Callers don't wait longer for a slow service, because the copy is still stored later. */
const MAX_WAIT_MS = 2000;

/** Resolves to a result's copy on this device, by which the editor and its lists identify it. Null after a timeout. */
export function waitForLocalCopy(localCopy: AiJobEnd['localCopy']): Promise<DesktopMaterial | null> {
  const timeout = new Promise<null>((resolve) => setTimeout(resolve, MAX_WAIT_MS, null));
  return Promise.race([localCopy, timeout]);
}

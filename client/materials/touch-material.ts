/** Tells the cloud that a material was used. Materials of the host's store are touched through the bridge instead. */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import type { StorageNamespace } from '@/desktop/shared/status';
import { CLOUD_KINDS } from '@/lib/materials/kinds';
import { getSessionUserId } from '@/stores/session';
import { captureAccount } from '../account/account-scope';
import { triggerRecentMaterialsUpdate } from './material-events';

const DELAY_MS = 500;

const pendingTouches = new Map<string, ReturnType<typeof setTimeout>>();

export interface TouchOptions {
  /** For callers that have put the material in front by themselves. */
  readonly skipRefresh?: boolean;
}

/** Several uses shortly after each other count once. */
export function touchMaterialLastUsed(id: string, type: CloudMaterialKind, options: TouchOptions = {}): void {
  const { expectedNamespace } = captureAccount();
  clearTimeout(pendingTouches.get(id));
  pendingTouches.set(id, setTimeout(touch, DELAY_MS, id, type, options, expectedNamespace));
}

async function touch(
  id: string,
  type: CloudMaterialKind,
  { skipRefresh = false }: TouchOptions,
  expectedNamespace: StorageNamespace,
): Promise<void> {
  pendingTouches.delete(id);
  try {
    if (id.startsWith('local-')) {
      if (type === 'uploaded') await touchInPage(id);
    } else {
      await universalFetch(`${CLOUD_KINDS[type].address}/use?id=${encodeURIComponent(id)}`, {
        method: 'POST',
        expectedNamespace,
      });
    }
    if (!skipRefresh) triggerRecentMaterialsUpdate();
  } catch (error) {
    console.error('Failed to update material lastUsedAt:', error);
  }
}

/** Where there is no host, the page has its own database. */
async function touchInPage(id: string): Promise<void> {
  const { updateUploadedImageLastUsed } = await import('../page-db/materials-db');
  await updateUploadedImageLastUsed(id, getSessionUserId());
}

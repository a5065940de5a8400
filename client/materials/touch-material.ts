/** Reports uses of materials to the cloud. For materials in the host's store, use the bridge instead. */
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
  /** For callers that have already moved the material to the front of the list. */
  readonly skipRefresh?: boolean;
}

/** Debounced: several uses in quick succession count as one. */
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
      await universalFetch(`${CLOUD_KINDS[type].apiPath}/use?id=${encodeURIComponent(id)}`, {
        method: 'POST',
        expectedNamespace,
      });
    }
    if (!skipRefresh) triggerRecentMaterialsUpdate();
  } catch (error) {
    console.error('Failed to update material lastUsedAt:', error);
  }
}

/** Without a host, the page has its own database. */
async function touchInPage(id: string): Promise<void> {
  const { updateUploadedImageLastUsed } = await import('../page-db/materials-db');
  await updateUploadedImageLastUsed(id, getSessionUserId());
}

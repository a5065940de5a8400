import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { AccountScope } from '../account/account-scope';
import { importRemoteUrlToDesktopMaterial } from '../materials/import-material';
import { triggerRecentMaterialsUpdate } from '../materials/material-events';

export interface ToolResult {
  /** The service's. */
  readonly id: string;
  readonly url: string;
  readonly fileName: string;
  readonly displayName: string;
  /** For the log. */
  readonly what: string;
}

/**
 * Keeps what the service has made on this device; otherwise it would be shown here only after the next sync. Null when
 * that failed: the account has it all the same.
 */
export async function keepResult(
  { id, url, fileName, displayName, what }: ToolResult,
  { expectedNamespace, isCurrent }: AccountScope,
): Promise<DesktopMaterial | null> {
  try {
    const material = await importRemoteUrlToDesktopMaterial({
      remoteId: id,
      remoteKind: 'ai',
      remoteUrl: url,
      fileName,
      displayName,
      createdAt: Date.now(),
      expectedNamespace,
    });
    if (isCurrent()) triggerRecentMaterialsUpdate();
    return material;
  } catch (error) {
    console.error(`[Desktop] Failed to cache ${what} locally:`, error);
    return null;
  }
}

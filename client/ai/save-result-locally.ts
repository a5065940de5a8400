import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { AccountScope } from '../account/account-scope';
import { importRemoteUrlToDesktopMaterial } from '../materials/import-material';
import { triggerRecentMaterialsUpdate } from '../materials/material-events';

export interface ToolResult {
  /** The image's id at the service. */
  readonly id: string;
  readonly url: string;
  readonly fileName: string;
  readonly displayName: string;
  /** Names the result in log messages. */
  readonly label: string;
}

/** Stores the service's result on this device ahead of the sync. Null when that fails: the account still has it. */
export async function saveResultLocally(
  { id, url, fileName, displayName, label }: ToolResult,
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
    console.error(`[Desktop] Failed to cache ${label} locally:`, error);
    return null;
  }
}

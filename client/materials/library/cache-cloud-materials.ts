/** Copies images of the cloud account to this device, where they can be edited, renamed and viewed offline. */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { StorageNamespace } from '@/desktop/shared/status';
import { getCloudImageName } from '@/lib/materials/kinds';
import type { CloudMaterialRecord } from '../../sync/read-cloud-records';
import { importRemoteUrlToDesktopMaterial } from '../import-material';

/** True for an image that was deleted on this device, even if the cloud still has it. */
export async function isDeletedHere(cloudId: string): Promise<boolean> {
  return (await getDesktopBridge()?.sync.isRemoteDeleted('material-delete', cloudId)) ?? false;
}

/**
 * Resolves to "deleted" when the user has deleted the image in the meantime, and to null when it can't be copied now.
 */
export async function cacheCloudMaterial(
  record: CloudMaterialRecord,
  expectedNamespace: StorageNamespace,
  signal: AbortSignal,
  failure = '[Desktop] Failed to cache remote material search result:',
): Promise<DesktopMaterial | 'deleted' | null> {
  const { id, type, imageUrl, generationMeta, prompt, filename, ...described } = record;
  try {
    return await importRemoteUrlToDesktopMaterial({
      ...described,
      generationMeta,
      remoteId: id,
      remoteKind: type,
      remoteUrl: imageUrl,
      fileName: filename || getCloudImageName(type, id),
      nameWhenNew: generationMeta?.userDescription || prompt,
      expectedNamespace,
    });
  } catch (error) {
    if (signal.aborted) return null;
    if (await isDeletedHere(id).catch(() => false)) return 'deleted';
    console.warn(failure, error);
    return null;
  }
}

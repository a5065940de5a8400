/** The one way to delete materials, for every panel that shows them. */
import { getDesktopBridge, isDesktopRuntime } from '@/desktop/bridge/client.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import { CLOUD_KINDS } from '@/lib/materials/kinds';
import { isDesktopMaterialId, isLocalImageId } from '@/lib/materials/material-address';
import { desktopCloudSyncManager } from '../sync/cloud-sync-manager';
import { findMaterial } from './find-material';
import { type DeletedMaterial, dispatchMaterialDeleted, triggerRecentMaterialsUpdate } from './material-events';

interface Deletion extends DeletedMaterial {
  /** False when the cloud knows already. */
  readonly isToSync?: boolean;
}

/** Then the page draws again, and whoever uses it gets through. */
const AT_ONCE = 200;

/**
 * Deletes a material by its id on this device or in the cloud, and says so to all panels. False, with nothing said, when
 * it is still there.
 */
export async function deleteMaterial(id: string, type: CloudMaterialKind): Promise<boolean> {
  return (await deleteMaterials([{ id, type }])).length > 0;
}

/** Gives those that are gone. Panels look again only once, however many there are. */
export async function deleteMaterials(
  materials: readonly DeletedMaterial[],
  onProgress: (done: number) => void = () => {},
): Promise<readonly DeletedMaterial[]> {
  const deleted: Deletion[] = [];
  for (let start = 0; start < materials.length; start += AT_ONCE) {
    const part = await Promise.all(materials.slice(start, start + AT_ONCE).map(deleteOne));
    const gone = part.filter((material) => material !== null);
    for (const { id, type, localId, remoteId } of gone) dispatchMaterialDeleted(id, type, { localId, remoteId });
    deleted.push(...gone);
    onProgress(start + part.length);
  }
  if (deleted.length > 0) triggerRecentMaterialsUpdate();
  if (deleted.some(({ isToSync }) => isToSync)) {
    desktopCloudSyncManager
      .startFullSync()
      .catch((error) => console.warn('[DesktopSync] Failed to sync a deletion:', error));
  }
  return deleted;
}

/** With the other ids that it had; null when it is still there. */
async function deleteOne({ id, type }: DeletedMaterial): Promise<Deletion | null> {
  try {
    const otherIds = await deleteFromDevice(id);
    if (otherIds) return { id, type, ...otherIds, isToSync: isDesktopRuntime() };
    return (await deleteFromCloud(id, type)) ? { id, type } : null;
  } catch (error) {
    console.error('Failed to delete material:', error);
    return null;
  }
}

type OtherIds = Pick<DeletedMaterial, 'localId' | 'remoteId'>;

/** Null when it isn't here. The store remembers what the cloud has to delete, and the sync tells it. */
async function deleteFromDevice(id: string): Promise<OtherIds | null> {
  const bridge = getDesktopBridge();
  if (!bridge) return deleteFromPage(id);
  const remoteId = isDesktopMaterialId(id) && (await findMaterial(id))?.remoteId;
  let otherIds: OtherIds = remoteId ? { remoteId } : {};
  let { deleted } = await bridge.materials.delete(id);
  if (!deleted && !isDesktopMaterialId(id)) {
    const copy = await bridge.sync.getMaterialByRemoteId(id);
    if (copy) {
      otherIds = { localId: copy.id };
      ({ deleted } = await bridge.materials.delete(copy.id));
    }
  }
  return deleted ? otherIds : null;
}

/** Null for an image that isn't the page's own. */
async function deleteFromPage(id: string): Promise<OtherIds | null> {
  if (!isLocalImageId(id)) return null;
  const { forgetPageImage } = await import('../page-db/forget-image');
  await forgetPageImage(id);
  return {};
}

async function deleteFromCloud(id: string, type: CloudMaterialKind): Promise<boolean> {
  if (isDesktopMaterialId(id)) return false;
  const response = await universalFetch(`${CLOUD_KINDS[type].address}?id=${encodeURIComponent(id)}`, {
    method: 'DELETE',
  });
  // Deleted elsewhere, it may still be shown from the page's own copy.
  const isGone = response.ok || (response.status === 404 && !isDesktopRuntime());
  if (!isGone) console.error('Failed to delete material from cloud:', await response.text());
  else if (!isDesktopRuntime()) await forgetDownload(id, type);
  return isGone;
}

async function forgetDownload(id: string, type: CloudMaterialKind): Promise<void> {
  try {
    const { forgetCloudImage } = await import('../page-db/forget-image');
    await forgetCloudImage(id, type);
  } catch (error) {
    console.warn('Failed to delete the copy of a deleted image:', error);
  }
}

/** What the user does with the library's images. */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import type { LibraryMaterialItem } from '@/lib/materials/library-items';
import { getCloudId, isAiMaterialItem } from '@/lib/materials/library-merge';
import { getMaterialName } from '@/lib/materials/library-texts';
import { useMaterialsStore } from '@/stores/materials';
import { desktopCloudSyncManager } from '../../sync/cloud-sync-manager';
import { copyToCloud } from '../copy-to-cloud';
import { dispatchMaterialSelected, triggerRecentMaterialsUpdate } from '../material-events';
import { touchMaterialLastUsed } from '../touch-material';

export const getMaterialKind = (item: LibraryMaterialItem): CloudMaterialKind =>
  isAiMaterialItem(item) ? 'ai' : 'uploaded';

/** Tells the other panels, this device and the cloud that an image is used now. */
export function markMaterialUsed(item: LibraryMaterialItem): void {
  const { id, imageUrl, desktopRemoteId = null, editSetId } = item;
  const type = getMaterialKind(item);
  dispatchMaterialSelected({ id, type, imageUrl, displayName: getMaterialName(item), editSetId, desktopRemoteId });
  getDesktopBridge()
    ?.materials.touch(id)
    .catch((error) => console.error('Failed to update Desktop material lastUsedAt:', error));
  const cloudId = getCloudId(item);
  if (cloudId) touchMaterialLastUsed(cloudId, type, { skipRefresh: true });
}

/** Fails with what the user is told. */
export async function renameLibraryMaterial(id: string, type: CloudMaterialKind, name: string): Promise<void> {
  try {
    await getDesktopBridge()?.materials.rename(id, name);
  } catch (error) {
    console.error('Failed to rename material:', error);
    throw error;
  }
  desktopCloudSyncManager.startFullSync().catch((error) => console.warn('[DesktopSync] Failed to sync a name:', error));
  useMaterialsStore.getState().updateMaterialDisplayName(id, type, name);
  triggerRecentMaterialsUpdate();
}

/** Lets the user choose files; true when there are new images. Their copies in the cloud follow later. */
export async function importMaterialsFromDialog(): Promise<boolean> {
  const materials = (await getDesktopBridge()?.materials.importFiles()) ?? [];
  if (materials.length === 0) return false;
  triggerRecentMaterialsUpdate();
  void copyToCloud(materials);
  return true;
}

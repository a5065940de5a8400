import type { DesktopMaterial } from '@/desktop/shared/materials';
import { canSyncToCloud } from './cloud-access';
import { triggerRecentMaterialsUpdate } from './material-events';
import { syncDesktopMaterialToCloud } from './sync-material';

/** Gives imported images their copies in the cloud account, beside the user's work. What fails is tried again later. */
export async function copyToCloud(materials: readonly DesktopMaterial[]): Promise<void> {
  if (!canSyncToCloud()) return;
  for (const material of materials) {
    try {
      const { remoteId } = await syncDesktopMaterialToCloud(material);
      if (remoteId) triggerRecentMaterialsUpdate();
    } catch (error) {
      console.warn('[Desktop] Failed to sync imported material to cloud:', error);
    }
  }
}

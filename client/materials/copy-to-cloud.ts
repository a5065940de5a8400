import type { DesktopMaterial } from '@/desktop/shared/materials';
import { canSyncToCloud } from './cloud-access';
import { triggerRecentMaterialsUpdate } from './material-events';
import { syncDesktopMaterialToCloud } from './sync-material';

/** Uploads imported images to the cloud account while the user goes on working. Failures are retried later. */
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

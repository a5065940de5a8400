import { importBlobToDesktopMaterial } from '@/client/materials/import-material';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { syncDesktopMaterialToCloud } from '@/client/materials/sync-material';
import type { BasicEditAdjustments } from '@/lib/image-tools/adjustments';
import { writePng } from '@/lib/image-tools/strip-canvas';
import type { StripImage } from '@/lib/image-tools/strip-image';
import { isCloudSyncAllowed } from '@/lib/preferences/privacy-flags';
import { getSessionUserId } from '@/stores/session';

export interface SavedImage {
  readonly id: string;
  readonly url: string;
}

/** Stores the image as a new material. Its copy in the cloud follows by itself: nobody waits for a slow service. */
export async function saveEditedImage(
  image: StripImage,
  adjustments: BasicEditAdjustments,
  canSyncToCloud: boolean,
): Promise<SavedImage> {
  const userId = getSessionUserId();
  const file = await writePng(image, adjustments);
  // That takes seconds for a large one. What a guest has edited may go into the account, but no account's image further.
  if (userId && userId !== getSessionUserId()) throw new Error('The user has signed out');
  const material = await importBlobToDesktopMaterial(file, {
    fileName: `edited-${Date.now()}.png`,
    mimeType: 'image/png',
  });
  if (!material) throw new Error('There is no store for materials in this page');
  if (canSyncToCloud && isCloudSyncAllowed()) {
    syncDesktopMaterialToCloud(material).then(triggerRecentMaterialsUpdate, (error) =>
      console.warn('[Desktop] Failed to sync edited image to cloud:', error),
    );
  }
  triggerRecentMaterialsUpdate();
  return { id: material.id, url: material.assetUrl };
}

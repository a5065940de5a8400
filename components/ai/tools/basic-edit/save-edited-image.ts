import { captureAccount } from '@/client/account/account-scope';
import { copyToCloud } from '@/client/materials/copy-to-cloud';
import type { ImportedImage } from '@/client/materials/import-in-page';
import { importFileToDesktopMaterial } from '@/client/materials/import-material';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import type { BasicEditAdjustments } from '@/lib/image-tools/adjustments';
import { writePng } from '@/lib/image-tools/strip-canvas';
import type { StripImage } from '@/lib/image-tools/strip-image';

/**
 * Stores the image as a new material. The upload to the cloud runs in the background because the service may be slow.
 */
export async function saveEditedImage(
  image: StripImage,
  adjustments: BasicEditAdjustments,
  canSyncToCloud: boolean,
): Promise<ImportedImage> {
  const { userId, isCurrent } = captureAccount();
  const png = await writePng(image, adjustments);
  // The user may have signed out during the encoding, and only a guest's image may go into another account.
  if (userId && !isCurrent()) throw new Error('The user has signed out');
  const file = new File([png], `edited-${Date.now()}.png`, { type: 'image/png' });
  const material = await importFileToDesktopMaterial(file);
  if (!material) {
    const { importFileInPage } = await import('@/client/materials/import-in-page');
    const saved = await importFileInPage(file, { mustBeStored: true });
    triggerRecentMaterialsUpdate();
    return saved;
  }
  if (canSyncToCloud) void copyToCloud([material]);
  triggerRecentMaterialsUpdate();
  return { id: material.id, url: material.assetUrl };
}

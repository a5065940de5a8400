import { useEffect, useState } from 'react';
import { captureAccount } from '@/client/account/account-scope';
import { canSyncToCloud, useCanSyncToCloud } from '@/client/materials/cloud-access';
import { loadImage } from '@/client/materials/fetch-image';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { isLocalImageId } from '@/lib/materials/material-url';
import { fetchCloudSyncAllowed } from '@/lib/preferences/server-preferences';
import { extensionOfMimeType } from '@/lib/utils/image/image-format';
import { type EditorImageEntry, useEditorStore } from '@/stores/editor';

/**
 * For pages without a host: uploads the editor's images to the account once a user is signed in. A guest's images are
 * stored in this page only, where neither tools nor other devices would find them or their exports.
 */
export function usePageImageUpload(userId: string | null): void {
  const images = useEditorStore(({ uploadedImages }) => uploadedImages);
  const currentIndex = useEditorStore(({ currentImageIndex }) => currentImageIndex);
  const sourceId = useEditorStore(({ currentSourceImageId }) => currentSourceImageId);
  const isAllowed = useCanSyncToCloud();
  /** An image that the account rejects is only sent again when it returns to the editor. */
  const [sent] = useState(() => new Set<string>());

  useEffect(() => {
    if (isDesktopRuntime()) return;
    // The editor gives new ids to images from the library and the recent materials. `sourceId` is the original id.
    const ids = images.map(({ id }, index) => (index === currentIndex && sourceId ? sourceId : id));
    const keys = ids.map((id) => `${userId} ${id}`);
    for (const key of sent) if (!keys.includes(key)) sent.delete(key);
    if (!userId) return;
    for (const [index, image] of images.entries()) {
      const [id = '', key = ''] = [ids[index], keys[index]];
      if (!isLocalImageId(id) || sent.has(key)) continue;
      sent.add(key);
      // The image is sent once the user allows it.
      const onForbidden = () => void sent.delete(key);
      sendToAccount(image, id, onForbidden).catch((error) =>
        console.error('Failed to upload an image to the account:', error),
      );
    }
  }, [userId, images, currentIndex, sourceId, isAllowed, sent]);
}

/** The import announces the stored image, which then replaces the one in the editor. */
async function sendToAccount(
  { preview, displayName }: EditorImageEntry,
  id: string,
  onForbidden: () => void,
): Promise<void> {
  const account = captureAccount();
  const { isUploadPending } = await import('@/client/page-db/materials-db');
  if (await isUploadPending(id, account.userId).catch(() => false)) return; // the import has already queued the upload
  // Without a response, the setting stored on this device applies, and the import queues the upload.
  await fetchCloudSyncAllowed(account.expectedNamespace).catch(() => undefined);
  if (!account.isCurrent()) return;
  if (!canSyncToCloud()) return onForbidden();
  const image = await loadImage(preview);
  const file = new File([image], `${displayName || 'image'}${extensionOfMimeType(image.type) ?? ''}`, {
    type: image.type,
  });
  const { importFileInPage } = await import('@/client/materials/import-in-page');
  await importFileInPage(file, { account });
}

import { useEffect, useState } from 'react';
import { captureAccount } from '@/client/account/account-scope';
import { canSyncToCloud, useCanSyncToCloud } from '@/client/materials/cloud-access';
import { loadImage } from '@/client/materials/fetch-image';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { isLocalImageId } from '@/lib/materials/material-address';
import { askCloudSyncAllowed } from '@/lib/preferences/server-preferences';
import { extensionOfMimeType } from '@/lib/utils/image/image-format';
import { type EditorImageEntry, useEditorStore } from '@/stores/editor';

/**
 * Without a host, an image may lie in this page only: a guest's, above all. As soon as somebody is signed in with it in
 * the editor, it goes into their account, or neither tools nor other devices would find it, nor its exports.
 */
export function usePageImagesInAccount(userId: string | null): void {
  const images = useEditorStore(({ uploadedImages }) => uploadedImages);
  const currentIndex = useEditorStore(({ currentImageIndex }) => currentImageIndex);
  const sourceId = useEditorStore(({ currentSourceImageId }) => currentSourceImageId);
  const isAllowed = useCanSyncToCloud();
  /** One that the account refuses is sent again only when it comes into the editor again. */
  const [sent] = useState(() => new Set<string>());

  useEffect(() => {
    if (isDesktopRuntime()) return;
    // From the strip or the library, an image comes under another id than it has there.
    const ids = images.map(({ id }, index) => (index === currentIndex && sourceId ? sourceId : id));
    const keys = ids.map((id) => `${userId} ${id}`);
    for (const key of sent) if (!keys.includes(key)) sent.delete(key);
    if (!userId) return;
    for (const [index, image] of images.entries()) {
      const [id = '', key = ''] = [ids[index], keys[index]];
      if (!isLocalImageId(id) || sent.has(key)) continue;
      sent.add(key);
      // Once the user allows it, it follows.
      const onForbidden = () => void sent.delete(key);
      sendToAccount(image, id, onForbidden).catch((error) =>
        console.error('Failed to take the images into the account:', error),
      );
    }
  }, [userId, images, currentIndex, sourceId, isAllowed, sent]);
}

/** The editor hears of it as the import tells it to all. */
async function sendToAccount(
  { preview, displayName }: EditorImageEntry,
  id: string,
  onForbidden: () => void,
): Promise<void> {
  const account = captureAccount();
  const { isImageWaiting } = await import('@/client/page-db/materials-db');
  if (await isImageWaiting(id, account.userId).catch(() => false)) return; // Whoever brought it in was signed in.
  // Without an answer, what is known here counts, and the import lets it wait.
  await askCloudSyncAllowed(account.expectedNamespace).catch(() => undefined);
  if (!account.isCurrent()) return;
  if (!canSyncToCloud()) return onForbidden();
  const image = await loadImage(preview);
  const file = new File([image], `${displayName || 'image'}${extensionOfMimeType(image.type) ?? ''}`, {
    type: image.type,
  });
  const { importFileInPage } = await import('@/client/materials/import-in-page');
  await importFileInPage(file, { account });
}

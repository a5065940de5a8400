import { useEffect, useState } from 'react';
import { findMaterial } from '@/client/materials/find-material';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { getMaterialIdFromUrl } from '@/lib/materials/material-url';
import { type EditorImageEntry, useEditorStore } from '@/stores/editor';
import { toMaterialEntry } from './current-image';

/** Replaces an image with a copy, in the editor and in its undo history. */
export type ImageReplacer = (image: EditorImageEntry, copy: EditorImageEntry) => void;

/**
 * Copies a guest's images into the account of a user who signs in while the editor shows them, because neither the
 * service nor the history would find them otherwise. Images that return through an undo are copied then, and those
 * whose page was closed too early are copied by the next page.
 */
export function useGuestImageTransfer(userId: string | null, replaceImage: ImageReplacer): void {
  const images = useEditorStore(({ uploadedImages }) => uploadedImages);
  const [copying] = useState(() => new Set<string>());

  useEffect(() => {
    if (!userId) return;
    for (const image of images) {
      const id = getMaterialIdFromUrl(image.preview);
      if (!id || copying.has(id)) continue;
      copying.add(id);
      copyForeignImage(image, id, userId)
        .then((copy) => copy && replaceImage(image, copy))
        .catch((error) => console.error('Failed to copy a guest’s image to the account:', error))
        .finally(() => copying.delete(id));
    }
  }, [userId, images, copying, replaceImage]);
}

/** Resolves to null when the user already has the image, or when the guest no longer has it. */
async function copyForeignImage(image: EditorImageEntry, id: string, userId: string): Promise<EditorImageEntry | null> {
  const materials = getDesktopBridge()?.materials;
  if (!materials || (await findMaterial(id))) return null;
  const copy = await materials.copyFromGuest(id, toUserNamespace(userId));
  if (!copy) return null;
  triggerRecentMaterialsUpdate();
  return toMaterialEntry(copy, image.displayName);
}

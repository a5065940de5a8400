import { useEffect, useState } from 'react';
import { findMaterial } from '@/client/materials/find-material';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { getAddressedMaterialId } from '@/lib/materials/material-address';
import { type EditorImageEntry, useEditorStore } from '@/stores/editor';
import { toMaterialEntry } from './current-image';

/** Puts a copy in the place of an image, wherever the editor remembers it. */
export type ImageReplacer = (image: EditorImageEntry, copy: EditorImageEntry) => void;

/**
 * What a guest brought in belongs to the guest. Who signs in with it in the editor gets copies, or neither the service
 * nor the history would find it. An image that only an undo brings back is copied then, and one whose page ended before
 * it was copied, on the next.
 */
export function useImagesOfGuest(userId: string | null, replaceImage: ImageReplacer): void {
  const images = useEditorStore(({ uploadedImages }) => uploadedImages);
  const [copying] = useState(() => new Set<string>());

  useEffect(() => {
    if (!userId) return;
    for (const image of images) {
      const id = getAddressedMaterialId(image.preview);
      if (!id || copying.has(id)) continue;
      copying.add(id);
      copyForeignImage(image, id, userId)
        .then((copy) => copy && replaceImage(image, copy))
        .catch((error) => console.error('Failed to take the images into the account:', error))
        .finally(() => copying.delete(id));
    }
  }, [userId, images, copying, replaceImage]);
}

/** Null for an image that the user has, and for one that the guest has no more. */
async function copyForeignImage(image: EditorImageEntry, id: string, userId: string): Promise<EditorImageEntry | null> {
  const materials = getDesktopBridge()?.materials;
  if (!materials || (await findMaterial(id))) return null;
  const copy = await materials.copyFromGuest(id, toUserNamespace(userId));
  if (!copy) return null;
  triggerRecentMaterialsUpdate();
  return toMaterialEntry(copy, image.displayName);
}

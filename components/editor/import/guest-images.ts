import { useEffect } from 'react';
import { loadImage } from '@/client/materials/fetch-image';
import { findMaterial } from '@/client/materials/find-material';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import { getAddressedMaterialId } from '@/lib/materials/material-address';
import { type EditorImageEntry, useEditorStore } from '@/stores/editor';
import { toMaterialEntry } from './current-image';

/**
 * What a guest brought in belongs to the guest. Who signs in with it in the editor gets copies, or neither the service
 * nor the history would find it.
 */
export function useImagesOfGuest(userId: string | null): void {
  useEffect(() => {
    const bridge = getDesktopBridge();
    if (!bridge || !userId) return;
    copyForeignImages(bridge).catch((error) => console.error('Failed to take the images into the account:', error));
  }, [userId]);
}

async function copyForeignImages({ materials }: DesktopBridge): Promise<void> {
  let hasCopied = false;
  for (const image of useEditorStore.getState().uploadedImages) {
    const id = getAddressedMaterialId(image.preview);
    if (!id || (await findMaterial(id))) continue;
    // The host no longer gives it out, but the page engine keeps what it has shown.
    const file = await loadImage(image.preview);
    const copy = await materials.importBytes({
      data: new Uint8Array(await file.arrayBuffer()),
      fileName: image.displayName || 'image',
      mimeType: file.type,
      displayName: image.displayName,
    });
    replaceImage(image, id, toMaterialEntry(copy, image.displayName));
    hasCopied = true;
  }
  if (hasCopied) triggerRecentMaterialsUpdate();
}

/** Unless the user has gone on to other images meanwhile. */
function replaceImage(image: EditorImageEntry, id: string, copy: EditorImageEntry): void {
  const editor = useEditorStore.getState();
  editor.setUploadedImages(editor.uploadedImages.map((one) => (one === image ? copy : one)));
  if (editor.currentSourceImageUrl === image.preview) editor.setCurrentSourceImageUrl(copy.preview);
  if (editor.currentSourceImageId === id) editor.setCurrentSourceImageId(copy.id);
  if (editor.currentAiImageId === id) editor.setCurrentAiImageId(copy.id);
}

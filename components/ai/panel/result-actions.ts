import { countFreeReferences } from '@/client/ai/add-references';
import { deleteMaterial } from '@/client/materials/delete-material';
import { loadImage } from '@/client/materials/fetch-image';
import { getImageFileName, prepareImageDownload } from '@/client/materials/image-download';
import { dispatchMaterialSelected, triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { saveFile } from '@/client/materials/save-file';
import { touchMaterialLastUsed } from '@/client/materials/touch-material';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fillPlaceholders, type UiDictionary } from '@/i18n';
import { normalizeIconStyleId } from '@/lib/ai/icon-styles';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { getCloudImageName } from '@/lib/materials/kinds';
import { isLocalUrl, toMaterialUrl } from '@/lib/materials/material-url';
import { type AiGeneratorResult, useGeneratorStore } from '@/stores/generator';
import { toast } from '@/stores/toast';

const store = useGeneratorStore.getState;

export function selectResult({ id, url, remoteId, desktopMaterialId, ...card }: AiGeneratorResult): void {
  store().setSelectedCandidate(id);
  dispatchMaterialSelected({
    id: (isLocalUrl(url) && desktopMaterialId) || id,
    type: 'ai',
    imageUrl: url,
    displayName: card.generationMeta?.userDescription,
    editSetId: card.editSetId,
    desktopRemoteId: remoteId,
  });
  const bridge = getDesktopBridge();
  if (!bridge || !desktopMaterialId) {
    touchMaterialLastUsed(id, 'ai', { skipRefresh: true });
    return;
  }
  bridge.materials
    .touch(desktopMaterialId)
    .catch((error) => console.error('Failed to update Desktop material lastUsedAt:', error))
    .finally(triggerRecentMaterialsUpdate);
}

/** Repaints were made from an image, and have no style to reuse. */
export const isRepaint = ({ editSetId, iterationIdx }: AiGeneratorResult): boolean =>
  Boolean(editSetId) && (iterationIdx ?? 0) > 0;

export function reuseStyle({ generationMeta }: AiGeneratorResult, { reuseStyle: t }: UiDictionary['ai']): void {
  if (!generationMeta) {
    toast({ variant: 'destructive', title: t.noMetadata, description: t.noMetadataDesc });
    return;
  }
  const { userDescription, styles, usage, subUsage } = generationMeta;
  const style = normalizeIconStyleId(styles[0]) || null;
  if (userDescription) store().setDescription(userDescription);
  store().setSelectedStyle(style);
  store().setJustSelectedStyle(style);
  store().setSelectedUsage(usage);
  store().setSelectedSubUsage(subUsage);
  store().setActiveTab('style');
  toast({ title: t.success, description: t.successDesc });
}

export function addAsReference(
  { url, desktopMaterialId }: AiGeneratorResult,
  { maxReferenceImages }: AiGenerationModel,
  { addAsReference: t }: UiDictionary['ai'],
): void {
  const { selectedReferences, addReference, setActiveTab } = store();
  if (countFreeReferences(maxReferenceImages, selectedReferences.length) === 0) {
    const description = fillPlaceholders(t.limitReachedDesc, { max: maxReferenceImages });
    toast({ variant: 'destructive', title: t.limitReached, description });
    return;
  }
  // References from the library have the URL of the local copy.
  const copy = desktopMaterialId && toMaterialUrl(desktopMaterialId);
  if (selectedReferences.some((reference) => reference === url || reference === copy)) {
    toast({ title: t.alreadyAdded, description: t.alreadyAddedDesc });
    return;
  }
  addReference(url);
  setActiveTab('settings');
  toast({ title: t.success, description: t.successDesc });
}

const FILE_KINDS = {
  png: 'PNG Image',
  jpg: 'JPEG Image',
  svg: 'SVG Image',
  webp: 'WebP Image',
  gif: 'GIF Image',
  ico: 'Icon',
  bmp: 'Bitmap Image',
} as const;

export async function downloadResult({ id, url }: AiGeneratorResult, { common, ai }: UiDictionary): Promise<void> {
  try {
    const bytes = new Uint8Array(await (await loadImage(url)).arrayBuffer());
    const file = await prepareImageDownload(bytes);
    const extension = file.extension ?? 'png';
    await saveFile(file.blob, {
      suggestedName: getImageFileName(getCloudImageName('ai', id), file),
      filters: [{ name: FILE_KINDS[extension], extensions: [extension] }],
    });
  } catch (error) {
    console.error('Download error:', error);
    toast({ variant: 'destructive', title: common.error, description: ai.download.failed });
  }
}

/** Deletes the image that the dialog asks about. `deleteMaterial` notifies all panels, this one included. */
export async function deleteResult(failure: string): Promise<void> {
  const { itemToDelete, deleting, setDeleting, closeDeleteDialog } = store();
  if (!itemToDelete || deleting) return;
  setDeleting(true);
  const isDeleted = await deleteMaterial(itemToDelete, 'ai');
  setDeleting(false);
  closeDeleteDialog();
  if (!isDeleted) toast({ variant: 'destructive', title: failure });
}

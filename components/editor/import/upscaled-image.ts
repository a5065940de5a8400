import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { useEditorStore } from '@/stores/editor';
import type { UpscaleDialogTarget } from '@/stores/ui';
import { selectEditorMaterial } from './current-image';

type UpscaledImage = Pick<UpscaleDialogTarget, 'imageUrl' | 'imageId' | 'sourceType' | 'displayName'>;

/** The upscaled image shown last, and its original. A further upscale of that original may replace it. */
let lastShown: { readonly originalUrl: string | null; readonly id: string } | null = null;

/** Shows an upscaled image in the editor. Until the user applies it, it replaces only its original. */
export async function showUpscaledImage(
  original: UpscaledImage,
  url: string,
  id: string,
  isApplied = false,
): Promise<void> {
  // The local copy also works offline.
  const copy = await findCopy(id);
  if (isApplied || isCurrent(original) || isShownLarger(original) || (await isCloudCopyOfCurrent(original))) {
    selectEditorMaterial(copy?.assetUrl ?? url, id, 'ai', original.displayName);
    lastShown = { originalUrl: original.imageUrl, id };
  }
}

const findCopy = async (id: string) =>
  getDesktopBridge()
    ?.sync.getMaterialByRemoteId(id)
    .catch(() => null);

const isShownLarger = ({ imageUrl }: UpscaledImage): boolean =>
  lastShown?.originalUrl === imageUrl && lastShown.id === useEditorStore.getState().currentAiImageId;

function isCurrent({ imageUrl, imageId, sourceType }: UpscaledImage): boolean {
  const { currentSourceImageUrl, currentSourceImageId, currentAiImageId } = useEditorStore.getState();
  const currentId = sourceType === 'ai_generated' ? currentAiImageId : currentSourceImageId;
  return (imageId !== null && imageId === currentId) || (imageUrl !== null && imageUrl === currentSourceImageUrl);
}

/** The service may have upscaled the cloud copy of a material that the editor has under its local id. */
async function isCloudCopyOfCurrent({ imageId }: UpscaledImage): Promise<boolean> {
  if (!imageId) return false;
  const material = await findCopy(imageId);
  const { currentSourceImageId, currentAiImageId } = useEditorStore.getState();
  return material ? material.id === currentSourceImageId || material.id === currentAiImageId : false;
}

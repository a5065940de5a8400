import type { AccountScope } from '@/client/account/account-scope';
import { importRemoteUrlToDesktopMaterial } from '@/client/materials/import-material';
import type { LayerImages } from './composite';
import { type SegmentLayers, storeSegmentComposite } from './segment-service';

export interface SavedComposite {
  readonly id: string;
  readonly url: string;
  readonly displayName: string | null;
  /** The service's id. */
  readonly imageId: string;
}

/** Merges the visible layers into one image, and stores it in the account and on this device. */
export async function saveComposite(
  layerImages: LayerImages,
  setId: string,
  layers: SegmentLayers,
  account: AccountScope,
): Promise<SavedComposite> {
  // The layers are drawn again because the preview may be outdated.
  const png = await layerImages.writePng(layers);
  const layerIds = layers.filter(({ isDeleted }) => !isDeleted).map(({ id }) => id);
  const { imageId, imageUrl, displayName } = await storeSegmentComposite(png, setId, layerIds, account);
  const material = await importRemoteUrlToDesktopMaterial({
    remoteId: imageId,
    remoteKind: 'ai',
    remoteUrl: imageUrl,
    fileName: displayName ? `${displayName}.png` : 'segment-composite.png',
    displayName,
    createdAt: Date.now(),
    expectedNamespace: account.expectedNamespace,
  });
  return { id: material?.id ?? imageId, url: material?.assetUrl ?? imageUrl, displayName, imageId };
}

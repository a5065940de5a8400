import { type AccountScope, captureAccount } from '@/client/account/account-scope';
import { loadImage } from '@/client/materials/fetch-image';
import { findMaterial } from '@/client/materials/find-material';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { getDesktopBridge, isDesktopRuntime } from '@/desktop/bridge/client.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { getMaterialIdFromUrl, isDesktopMaterialId } from '@/lib/materials/material-url';
import { useEditorStore } from '@/stores/editor';
import { showChosenImages, toMaterialEntry, toUrlEntry } from './current-image';

interface GeneratedImage {
  readonly url: string;
  readonly bytes: Blob | null;
  /** The cloud id, or the id of the material on this device. */
  readonly id: string;
  readonly name: string | undefined;
}

let lastChosen: GeneratedImage | null = null;

/** Shows an AI result in the editor, unless the user has chosen another image in the meantime. */
export async function handleGeneratedImage(
  url: string,
  bytes: Blob | null,
  id: string,
  displayName?: string | null,
): Promise<void> {
  const image = { url, bytes, id, name: displayName || undefined };
  lastChosen = image;
  const account = captureAccount();
  const { uploadedImages: before } = useEditorStore.getState();
  const isWanted = () =>
    account.isCurrent() && lastChosen === image && useEditorStore.getState().uploadedImages === before;
  if (!isDesktopRuntime()) return showFromUrl(image);
  try {
    const material = (await findStoredImage(image)) ?? (await storeGeneratedImage(image, account));
    if (isWanted()) showChosenImages([toMaterialEntry(material, image.name)], { sourceId: material.id, aiId: id });
    triggerRecentMaterialsUpdate();
  } catch (error) {
    console.error('[Desktop] Failed to persist generated AI image locally:', error);
    if (isWanted()) showFromUrl(image);
  }
}

function showFromUrl(image: GeneratedImage): void {
  const { url, bytes, id, name } = image;
  const file = bytes && new File([bytes], toFileName(image), { type: bytes.type });
  showChosenImages([toUrlEntry(url, name, file)], { aiId: id });
}

/** Finds the copy on this device, which is available at once, and offline. */
async function findStoredImage({ url, id }: GeneratedImage): Promise<DesktopMaterial | null> {
  const storedId = getMaterialIdFromUrl(url) ?? (isDesktopMaterialId(id) ? id : null);
  if (!storedId) return (await getDesktopBridge()?.sync.getMaterialByRemoteId(id)) ?? null;
  const stored = await findMaterial(storedId);
  if (!stored) throw new Error('Desktop material not found');
  return stored;
}

async function storeGeneratedImage(
  image: GeneratedImage,
  { expectedNamespace }: AccountScope,
): Promise<DesktopMaterial> {
  const { url, bytes, id, name } = image;
  const bridge = getDesktopBridge();
  if (!bridge) throw new Error('Desktop bridge is not available');
  const blob = bytes ?? (await loadImage(url));
  return bridge.sync.importRemoteMaterial({
    expectedNamespace,
    data: new Uint8Array(await blob.arrayBuffer()),
    remoteId: id,
    remoteKind: 'ai',
    remoteUrl: url,
    displayName: name ?? null,
    originalName: toFileName(image),
    mimeType: blob.type || 'image/png',
  });
}

const toFileName = ({ id, name }: GeneratedImage) => `${name ?? id}.png`;

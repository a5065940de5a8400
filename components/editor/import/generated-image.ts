import { loadImage } from '@/client/materials/fetch-image';
import { findMaterial } from '@/client/materials/find-material';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { getDesktopBridge, getDesktopStatus } from '@/desktop/bridge/client.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { toStorageNamespace } from '@/desktop/shared/status';
import { getAddressedMaterialId, isDesktopMaterialId } from '@/lib/materials/material-address';
import { showImages, toAddressEntry, toMaterialEntry } from './current-image';

/** Puts an AI result into the editor. `id` is its cloud id, or that of the material in which this device keeps it. */
export async function handleGeneratedImage(
  url: string,
  bytes: Blob | null,
  id: string,
  displayName?: string | null,
): Promise<void> {
  const name = displayName || undefined;
  try {
    const material = await keepGeneratedImage(url, bytes, id, name);
    showImages([toMaterialEntry(material, name)], { sourceId: material.id, aiId: id });
    triggerRecentMaterialsUpdate();
  } catch (error) {
    console.error('[Desktop] Failed to persist generated AI image locally:', error);
    const file = bytes && new File([bytes], toFileName(id, name), { type: bytes.type });
    showImages([toAddressEntry(url, name, file)], { aiId: id });
  }
}

async function keepGeneratedImage(
  url: string,
  bytes: Blob | null,
  id: string,
  name: string | undefined,
): Promise<Pick<DesktopMaterial, 'id' | 'assetUrl' | 'displayName'>> {
  const bridge = getDesktopBridge();
  const status = await getDesktopStatus();
  if (!bridge || !status) throw new Error('Desktop bridge is not available');
  const storedId = getStoredMaterialId(url, id);
  if (storedId) {
    const stored = await findMaterial(storedId);
    if (!stored) throw new Error('Desktop material not found');
    return stored;
  }
  const blob = bytes ?? (await loadImage(url));
  return bridge.sync.importRemoteMaterial({
    expectedNamespace: toStorageNamespace(status.auth),
    data: new Uint8Array(await blob.arrayBuffer()),
    remoteId: id,
    remoteKind: 'ai',
    remoteUrl: url,
    displayName: name ?? null,
    originalName: toFileName(id, name),
    mimeType: blob.type || 'image/png',
    createdAt: Date.now(),
  });
}

/** The material behind a result that lies on this device already. */
function getStoredMaterialId(url: string, id: string): string | null {
  return getAddressedMaterialId(url) ?? (isDesktopMaterialId(id) ? id : null);
}

const toFileName = (id: string, name: string | undefined) => `${name ?? id}.png`;

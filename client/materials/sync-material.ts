/** Uploads local materials to the user's cloud account, and retries failed uploads. */

import { getDesktopBridge, getDesktopStatus } from '@/desktop/bridge/client.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { toStorageNamespace } from '@/desktop/shared/status';
import { UNDRAWABLE } from '@/desktop/shared/sync';
import { DEVICE_KINDS, desktopMaterialKind } from '@/lib/materials/kinds';
import { isCloudSyncAllowed } from '@/lib/preferences/privacy-flags';
import { isCloudCopyAllowed } from '@/lib/preferences/server-preferences';
import { isSvg } from '@/lib/utils/image/draw-in-frame';
import { textOrUndefined } from '@/lib/utils/records';
import { fetchImage } from './fetch-image';
import { findMaterial } from './find-material';
import { linkToEarlierUpload, UnsupportedImageError, uploadAndLink } from './upload-material';

/** After the last retry, the upload is left to the next run of the cloud sync. */
export const MATERIAL_UPLOAD_RETRY_DELAYS_MS = [30_000, 120_000, 300_000] as const;

export interface MaterialSyncOptions {
  /** Retries later when the upload fails or the service doesn't store the image. */
  readonly scheduleRetry?: boolean;
}

/** Uploads in flight, by owner and material id: simultaneous callers share one upload. */
const runningUploads = new Map<string, Promise<DesktopMaterial>>();
const pendingRetries = new Set<string>();

/**
 * Resolves to the material, with its cloud id unless it may not leave this device or the service didn't store it.
 * Rejects while the permission can't be determined.
 */
export async function syncDesktopMaterialToCloud(
  material: DesktopMaterial,
  { scheduleRetry = true }: MaterialSyncOptions = {},
): Promise<DesktopMaterial> {
  const bridge = getDesktopBridge();
  const status = await getDesktopStatus();
  const namespace = status?.auth.mode === 'signed-in' ? toStorageNamespace(status.auth) : 'guest';
  if (!bridge || namespace === 'guest' || namespace !== material.namespace) {
    throw new Error('Desktop account changed during material sync');
  }
  if (DEVICE_KINDS[material.kind].isPrivate && !isCloudSyncAllowed()) return material;

  const stored = await findMaterial(material.id);
  if (!stored) throw new Error('Desktop material no longer exists');
  if (stored.remoteId && stored.remoteKind && stored.remoteUrl) return stored;
  if (stored.syncError) return stored; // the service refuses this image

  const key = JSON.stringify([namespace, material.id]);
  const running = runningUploads.get(key);
  // The upload in flight may fail only because its user signed out in the meantime.
  if (running) return running.catch(() => syncDesktopMaterialToCloud(stored, { scheduleRetry }));
  const upload = uploadMaterial(bridge, stored, scheduleRetry).finally(() => runningUploads.delete(key));
  runningUploads.set(key, upload);
  return upload;
}

export function scheduleMaterialUploadRetry(material: DesktopMaterial, attempt = 0): void {
  const delay = MATERIAL_UPLOAD_RETRY_DELAYS_MS[attempt];
  const key = JSON.stringify([material.id, attempt]);
  if (material.remoteId || delay === undefined || pendingRetries.has(key)) return;
  pendingRetries.add(key);
  setTimeout(async () => {
    pendingRetries.delete(key);
    const synced = await syncDesktopMaterialToCloud(material, { scheduleRetry: false }).catch(() => null);
    if (!synced?.remoteId) scheduleMaterialUploadRetry(material, attempt + 1);
  }, delay);
}

async function uploadMaterial(
  bridge: DesktopBridge,
  material: DesktopMaterial,
  scheduleRetry: boolean,
): Promise<DesktopMaterial> {
  let linked: DesktopMaterial | null = null;
  let isRefused = false;
  try {
    if (DEVICE_KINDS[material.kind].isPrivate && !(await isCloudCopyAllowed(material.namespace))) return material;
    linked =
      (await linkToEarlierUpload(bridge, material)) ??
      (await uploadAndLink(bridge, await readMaterial(bridge, material), describeUpload(material)));
  } catch (error) {
    if (!(error instanceof UnsupportedImageError)) throw error;
    isRefused = true;
    return (await bridge.sync.markMaterialRefused(material.id, error.message)) ?? material;
  } finally {
    if (!linked && !isRefused && scheduleRetry) scheduleMaterialUploadRetry(material);
  }
  return linked ?? material;
}

async function readMaterial(bridge: DesktopBridge, { id, assetUrl }: DesktopMaterial): Promise<Blob> {
  const response = await fetchImage(assetUrl);
  // The material was deleted in the meantime. Marking it as refused then finds nothing.
  if (response.status === 404) throw new UnsupportedImageError(UNDRAWABLE);
  if (!response.ok) throw new Error(`Failed to read Desktop material: HTTP ${response.status}`);
  const image = await response.blob();
  const canBeDrawn = !isSvg(image) || (await bridge.materials.canBeDrawn(id));
  if (canBeDrawn === null) throw new Error('Failed to check whether the image can be drawn');
  if (!canBeDrawn) throw new UnsupportedImageError(UNDRAWABLE);
  return image;
}

function describeUpload(material: DesktopMaterial) {
  const { details, generationMeta } = material;
  const displayName = material.displayName ?? undefined;
  return {
    expectedNamespace: material.namespace,
    localMaterialId: material.id,
    fileName: material.originalName || `${displayName || 'icon'}.png`, // a repair leaves images without names
    mimeType: material.mimeType,
    displayName,
    kind: desktopMaterialKind(material),
    details,
    generationMeta: generationMeta ?? undefined,
    prompt: textOrUndefined(details.prompt) || generationMeta?.userDescription || displayName,
    model: textOrUndefined(details.model),
    provider: textOrUndefined(details.provider),
  } as const;
}

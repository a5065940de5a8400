/** Uploads a material to the user's cloud account and links the local record to the cloud copy. */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type {
  CloudMaterialKind,
  DesktopMaterial,
  GenerationMeta,
  MaterialDetails,
  MaterialKind,
} from '@/desktop/shared/materials';
import type { StorageNamespace } from '@/desktop/shared/status';
import { isNamedByUser } from '@/lib/materials/image-name';
import { CLOUD_KINDS, DEVICE_KINDS, desktopMaterialKind, readCloudKind } from '@/lib/materials/kinds';
import { removeExtension } from '@/lib/utils/file-name';
import { isRecord, numberOrNull, toText } from '@/lib/utils/records';
import { normalizeTimestampMs, pickMaterialDetails } from './cloud-records';
import { uploadIfAllowed } from './upload-if-allowed';

export interface MaterialUpload {
  readonly expectedNamespace: StorageNamespace;
  readonly fileName: string;
  readonly mimeType?: string;
  readonly kind?: MaterialKind;
  readonly displayName?: string;
  readonly generationMeta?: GenerationMeta;
  readonly details?: MaterialDetails;
  readonly prompt?: string;
  readonly model?: string;
  readonly provider?: string;
  /** The local material that is being uploaded, when it is already stored. */
  readonly localMaterialId?: string;
}

/** The service refuses this kind of file, so retrying is useless. */
export class UnsupportedImageError extends Error {
  override readonly name = 'UnsupportedImageError';
}

/** The cloud's record of an uploaded image. */
interface CloudImage {
  readonly kind: CloudMaterialKind;
  readonly id: string;
  readonly url: string;
  readonly record: Readonly<Record<string, unknown>>;
}

/** Resolves to the linked material, or to null when the account didn't store the image. */
export async function uploadAndLink(
  bridge: DesktopBridge,
  blob: Blob,
  upload: MaterialUpload,
): Promise<DesktopMaterial | null> {
  const image = await uploadMaterialBlob(blob, upload);
  return image && linkUploadedMaterial(bridge, blob, upload, image);
}

/** Resolves to null when the image may not leave this device, or the service didn't store it. */
export async function uploadMaterialBlob(blob: Blob, upload: MaterialUpload): Promise<CloudImage | null> {
  const response = await uploadIfAllowed('/api/upload', {
    isPrivate: DEVICE_KINDS[upload.kind ?? 'uploaded'].isPrivate,
    body: createForm(blob, upload),
    expectedNamespace: upload.expectedNamespace,
  });
  if (!response) return null;
  if (!response.ok) {
    const message = `Failed to upload Desktop material: HTTP ${response.status}`;
    throw response.status === 415 ? new UnsupportedImageError(message) : new Error(message);
  }
  return parseUploadResponse(await response.json(), upload.kind);
}

function createForm(blob: Blob, upload: MaterialUpload): FormData {
  const { fileName, mimeType, displayName, generationMeta } = upload;
  const form = new FormData();
  form.append('file', new File([blob], fileName, { type: mimeType || blob.type }));
  if (displayName) form.append('displayName', displayName);
  const { cloudKind } = DEVICE_KINDS[upload.kind ?? 'uploaded'];
  if (!CLOUD_KINDS[cloudKind].isGenerated) return form;
  form.append('materialKind', cloudKind);
  form.append('prompt', upload.prompt || generationMeta?.userDescription || displayName || removeExtension(fileName));
  form.append('model', upload.model || 'desktop-import');
  form.append('provider', upload.provider || 'desktop');
  if (generationMeta) form.append('generationMeta', JSON.stringify(generationMeta));
  return form;
}

function parseUploadResponse(body: unknown, requestedKind: MaterialKind = 'uploaded'): CloudImage | null {
  if (!isRecord(body) || body.cloudSynced !== true || !isRecord(body.image)) return null;
  const { id, imageUrl } = body.image;
  if (typeof id !== 'string' || typeof imageUrl !== 'string') return null;
  const kind = desktopMaterialKind({ kind: requestedKind, remoteKind: readCloudKind(body.materialKind) });
  return { kind, id, url: imageUrl, record: body.image };
}

async function linkUploadedMaterial(
  bridge: DesktopBridge,
  blob: Blob,
  upload: MaterialUpload,
  { kind, id, url, record }: CloudImage,
): Promise<DesktopMaterial> {
  const { localMaterialId, displayName } = upload;
  const hasStoredName = Boolean(localMaterialId && displayName);
  const isAi = CLOUD_KINDS[kind].isGenerated;
  const prompt = toText(record.prompt);
  const description = upload.prompt || prompt || displayName;
  const mimeType = upload.mimeType || (!isAi && toText(record.mimeType)) || blob.type || 'image/png';
  const linked = await bridge.sync.importRemoteMaterial({
    expectedNamespace: upload.expectedNamespace,
    localMaterialId,
    data: new Uint8Array(await blob.arrayBuffer()),
    remoteId: id,
    remoteKind: kind,
    remoteUrl: url,
    // The stored name may be newer than the one that was sent.
    displayName: hasStoredName ? null : toText(record.displayName) || displayName || (isAi && prompt) || null,
    originalName: upload.fileName,
    mimeType,
    createdAt: normalizeTimestampMs(record.createdAt),
    width: numberOrNull(record.width),
    height: numberOrNull(record.height),
    generationMeta: isAi ? (upload.generationMeta ?? describeGeneration(description)) : null,
    details: { ...upload.details, ...(isAi && pickMaterialDetails(record)) },
  });
  if (hasStoredName && linked.displayName !== displayName) await queueRename(bridge, linked);
  return linked;
}

/** Finds the account's newest image with these bytes. */
export async function findUploadByHash(
  hash: string,
  expectedNamespace: StorageNamespace,
): Promise<{ readonly id: string; readonly url: string } | null> {
  const response = await universalFetch(`/api/upload/by-hash?hash=${hash}`, { expectedNamespace });
  if (response.status === 404) return null;
  if (!response.ok) throw new Error(`Failed to upload Desktop material: HTTP ${response.status}`);
  const body: unknown = await response.json();
  if (!isRecord(body) || body.found !== true || !isRecord(body.image)) return null;
  const { id, imageUrl: url } = body.image;
  return typeof id === 'string' && typeof url === 'string' ? { id, url } : null;
}

/** Links a stored material to its bytes in the cloud, which an upload left there although its response was lost. */
export async function linkToEarlierUpload(
  bridge: DesktopBridge,
  { id: localMaterialId, namespace: expectedNamespace, hash, kind }: DesktopMaterial,
): Promise<DesktopMaterial | null> {
  const upload = await findUploadByHash(hash, expectedNamespace);
  if (!upload) return null;
  const { id: remoteId, url: remoteUrl } = upload;
  // If another material is already linked to this upload, the stored one is a separate image.
  if (await bridge.sync.getMaterialByRemoteId(remoteId)) return null;
  if (await bridge.sync.isRemoteDeleted('material-delete', remoteId)) return null;

  const linked = await bridge.sync.importRemoteMaterial({
    expectedNamespace,
    localMaterialId,
    data: new Uint8Array(), // the host has the bytes
    remoteId,
    remoteKind: DEVICE_KINDS[kind].cloudKind,
    remoteUrl,
  });
  if (isNamedByUser(linked)) await queueRename(bridge, linked);
  return linked;
}

/** Queues the name for the next run of the cloud sync. Until then, the cloud's name doesn't replace it. */
async function queueRename(bridge: DesktopBridge, { id, namespace, displayName }: DesktopMaterial): Promise<void> {
  if (!displayName) return;
  await bridge.sync.recordJob({
    kind: 'material-rename',
    remoteId: id,
    payload: { displayName },
    expectedNamespace: namespace,
  });
}

function describeGeneration(userDescription: string | undefined): GenerationMeta | null {
  return userDescription ? { userDescription, usage: null, subUsage: null, styles: [] } : null;
}

// Uploads images that exist only on this device, because the service can't edit them otherwise.
import type { AccountScope } from '@/client/account/account-scope';
import { sendTemporaryFile } from '@/client/ai/temporary-upload';
import { loadDesktopImageBlob } from '@/client/images/desktop-images';
import { fetchDirectly } from '@/client/materials/fetch-image';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import { uploadIfAllowed } from '@/client/materials/upload-if-allowed';
import { findUploadByHash } from '@/client/materials/upload-material';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { isCloudSyncAllowed } from '@/lib/preferences/privacy-flags';
import { sha256Hex } from '@/lib/utils/hash-text';
import { isRecord } from '@/lib/utils/records';
import { readFields, readRefusal } from '@/lib/utils/refusal';

interface EditSource {
  readonly url: string;
  /** Only used for logging. */
  readonly imageId: string | null;
}

interface LibrarySource {
  readonly kind: 'library';
  readonly id: string;
  readonly url: string;
}

interface TemporarySource {
  readonly kind: 'temporary';
  readonly r2Key: string;
}

export type UploadedSource = LibrarySource | TemporarySource;

type Upload<Source> = (source: EditSource, account: AccountScope) => Promise<Source | null>;

/** Uploads to the library if cloud sync is allowed, and falls back to a temporary upload. Null when both fail. */
export async function uploadEditSource(source: EditSource, account: AccountScope): Promise<UploadedSource | null> {
  const librarySource = isCloudSyncAllowed()
    ? await attempt('material', uploadEditSourceToLibrary, source, account)
    : null;
  return librarySource ?? uploadTemporarily(source, account);
}

/** Uploads an image for editing only, without adding it to the library. Null on failure. */
export const uploadTemporarily = (source: EditSource, account: AccountScope): Promise<TemporarySource | null> =>
  attempt('temporary', uploadEditSourceTemporarily, source, account);

async function attempt<Source>(
  label: string,
  upload: Upload<Source>,
  source: EditSource,
  account: AccountScope,
): Promise<Source | null> {
  try {
    return await upload(source, account);
  } catch (error) {
    logEditUploadFailure(label, source, error);
    return null;
  }
}

const uploadEditSourceToLibrary: Upload<LibrarySource> = async ({ url }, account) => {
  const { expectedNamespace, isCurrent } = account;
  const image = await readEditSourceBlob(url, 'material');
  const existing = await findInLibrary(image, account).catch(() => null);
  if (existing) return { kind: 'library', ...existing };
  const body = new FormData();
  body.append('file', image, `ai-edit-source-${Date.now()}.png`);
  const response = await uploadIfAllowed('/api/upload', { body, expectedNamespace });
  if (!response) return null;
  const fields = await readBody(response);
  const { id, imageUrl } = isRecord(fields.image) ? fields.image : {};
  if (fields.cloudSynced !== true || typeof id !== 'string' || typeof imageUrl !== 'string') {
    throw new Error('Image upload did not sync to cloud');
  }
  if (isCurrent()) triggerRecentMaterialsUpdate();
  return { kind: 'library', id, url: imageUrl };
};

/**
 * Without a host, imported images are sent to the account in the background. Waits for such an upload because sending
 * the image from here as well would store it twice.
 */
async function findInLibrary(image: Blob, { userId, expectedNamespace }: AccountScope) {
  if (getDesktopBridge() || !userId) return null;
  const hash = await sha256Hex(await image.arrayBuffer());
  const { uploadIfPending } = await import('@/client/page-db/pending-uploads');
  await uploadIfPending(hash, userId);
  return findUploadByHash(hash, expectedNamespace);
}

const uploadEditSourceTemporarily: Upload<TemporarySource> = async ({ url }, { expectedNamespace }) => {
  const image = await readEditSourceBlob(url, 'temporary');
  const { temporary, r2Key } = await readBody(
    await sendTemporaryFile(image, `ai-edit-temp-${Date.now()}.png`, expectedNamespace),
  );
  if (temporary !== true || typeof r2Key !== 'string' || !r2Key) throw new Error('Temporary upload failed');
  return { kind: 'temporary', r2Key };
};

async function readEditSourceBlob(url: string, label: string): Promise<Blob> {
  const failure = `Unable to read ${label} source image`;
  const image = (await loadDesktopImageBlob(url).catch(() => null)) ?? (await readDirectly(url, failure));
  if (image.size === 0) throw new Error(`${failure}: empty file`);
  if (image.type && !image.type.startsWith('image/')) {
    throw new Error(`${failure}: unexpected MIME type ${image.type}`);
  }
  return image;
}

async function readDirectly(url: string, failure: string): Promise<Blob> {
  const response = await fetchDirectly(url);
  if (!response.ok) throw new Error(`${failure}: HTTP ${response.status}`);
  return response.blob();
}

async function readBody(response: Response): Promise<Readonly<Record<string, unknown>>> {
  const fields = await readFields(response);
  if (response.ok) return fields;
  throw new Error(readRefusal(fields) ?? 'Failed to upload image');
}

/** URLs can contain whole images and keys, so only protocol and host are logged. */
function logEditUploadFailure(label: string, { url, imageId }: EditSource, error: unknown): void {
  const parsedUrl = URL.parse(url, location.href);
  const origin = parsedUrl ? `${parsedUrl.protocol}//${parsedUrl.host || 'local'}` : 'unparseable-url';
  const detail = error instanceof Error ? error.stack || `${error.name}: ${error.message}` : String(error);
  console.error(`[AIEdit][Upload][${label}] Failed for ${origin} (sourceImageId=${imageId || 'none'}): ${detail}`);
}

/** Imports images in pages without a host: into the account, or into the page's own database. */
import { isCloudCopyAllowed } from '@/lib/preferences/server-preferences';
import { removeExtension } from '@/lib/utils/file-name';
import { sha256Hex } from '@/lib/utils/hash-text';
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { drawInFrame } from '@/lib/utils/image/draw-in-frame';
import { waitForSession } from '@/stores/session';
import { type AccountScope, captureAccount } from '../account/account-scope';
import { reportIfStorageFull } from '../page-db/storage-errors';
import { canSyncToCloud } from './cloud-access';
import { dispatchMaterialStored, triggerRecentMaterialsUpdate } from './material-events';
import { findUploadByHash, uploadMaterialBlob } from './upload-material';

export interface ImportedImage {
  /** The service's id, or a local one that begins with "local-". */
  readonly id: string;
  readonly url: string;
}

export interface PageImport extends ImportedImage {
  /** Resolves once the first attempt to upload the image has ended, even if it failed. Absent without an upload. */
  readonly sent?: Promise<void>;
}

export interface PageImportOptions {
  /** For a batch of files: the account that was current when the first one was imported. */
  readonly account?: AccountScope;
  /** Rejects when the image can't be stored, instead of returning one that lasts only as long as the page. */
  readonly mustBeStored?: boolean;
}

interface NewImage {
  /** The image's id in the page's own database. */
  readonly id: string;
  readonly file: File;
  readonly url: string;
  readonly fileHash: string;
  readonly width: number;
  readonly height: number;
}

/**
 * Returns an image that can be shown at once. It is stored in the page and, if the user allows cloud sync, uploaded in
 * the background, after which `material-stored` announces its new id. While the session is loading, storing waits until
 * the user is known. An image that can't be stored lasts as long as the page. Rejects for a file that isn't an image,
 * and when the account changes during the import.
 */
export async function importFileInPage(
  file: File,
  { account = captureAccount(), mustBeStored = false }: PageImportOptions = {},
): Promise<PageImport> {
  const newImage = await readFile(file);
  const { id, url } = newImage;
  if (!account.isKnown) {
    const stored = waitForSession().then(() => storeImage(newImage, captureAccount(), mustBeStored));
    if (mustBeStored) return stored;
    stored.then((image) => announceStored(newImage, image), warn);
    return { id, url };
  }
  const image = await storeImage(newImage, account, mustBeStored).catch((error): PageImport => {
    if (mustBeStored) throw error;
    warn(error);
    return { id, url };
  });
  if (!account.isCurrent()) throw new Error('The account has changed during the import');
  return image;
}

function warn(error: unknown): void {
  console.warn('Failed to store or upload an image:', error);
  reportIfStorageFull(error);
}

async function readFile(file: File): Promise<NewImage> {
  const { width, height } = await drawInFrame(file, [], file.name);
  const [url, bytes] = await Promise.all([readAsDataUrl(file), file.arrayBuffer()]);
  const { createLocalImageId } = await import('../page-db/materials-db');
  return { id: createLocalImageId(), file, url, fileHash: await sha256Hex(bytes), width, height };
}

/** Stores the image in the page. If the user allows cloud sync, also queues it and uploads it at once. */
async function storeImage(image: NewImage, account: AccountScope, mustBeStored = false): Promise<PageImport> {
  const { userId } = account;
  if (!userId || !account.isCurrent() || !canSyncToCloud()) return storeInPage(image, account);
  const { addPendingUpload } = await import('../page-db/materials-db');
  let uploadId: string;
  try {
    uploadId = await addPendingUpload(image.file, userId, '');
  } catch (error) {
    return uploadUnqueued(image, account, { mustBeStored, reason: error });
  }
  const kept = await storeUntilUploaded(image, account);
  const { uploadNow } = await import('../page-db/pending-uploads');
  return { ...kept, sent: uploadNow(uploadId, userId).catch(warn) };
}

/** Stores the image in the page, or marks an existing copy as used. A guest's copy keeps its owner. */
async function storeUntilUploaded(image: NewImage, account: AccountScope): Promise<ImportedImage> {
  const { id, url, fileHash } = image;
  const { findUploadedImageByHash, updateUploadedImageLastUsed } = await import('../page-db/materials-db');
  const existing = await findUploadedImageByHash(fileHash, account.userId);
  if (!existing) return storeInPage(image, account).catch(() => ({ id, url }));
  await updateUploadedImageLastUsed(existing.id, account.userId);
  return { id: existing.id, url };
}

/** Uploads an image that couldn't be queued: without storage, or on a full disk, only the account can hold it. */
async function uploadUnqueued(
  image: NewImage,
  account: AccountScope,
  { mustBeStored, reason }: { readonly mustBeStored: boolean; readonly reason: unknown },
): Promise<PageImport> {
  const sending = uploadToAccount(image, account).catch((error) => {
    console.warn('Failed to upload an image:', error);
    throw reason;
  });
  if (mustBeStored) return sending;
  const { id, url } = image;
  return { id, url, sent: sending.then((stored) => announceStored(image, stored), warn) };
}

async function uploadToAccount({ file, fileHash }: NewImage, account: AccountScope): Promise<ImportedImage> {
  const { expectedNamespace } = account;
  const upload = { fileName: file.name, mimeType: file.type, expectedNamespace };
  if (!(await isCloudCopyAllowed(expectedNamespace))) throw new Error('Cloud sync is off');
  const image = (await findUploadByHash(fileHash, expectedNamespace)) ?? (await uploadMaterialBlob(file, upload));
  if (!image) throw new Error('Failed to upload image');
  return { id: image.id, url: image.url };
}

/** Announces the id and URL under which the image is stored: the editor may still use the former ones. */
function announceStored({ id: formerId, file, url: formerUrl }: NewImage, { id, url }: ImportedImage): void {
  if (id !== formerId) dispatchMaterialStored({ id, url, displayName: removeExtension(file.name), formerUrl });
  triggerRecentMaterialsUpdate();
}

/** Rejects when the browser's storage is unavailable or full. */
async function storeInPage(
  { id, file, url, fileHash, width, height }: NewImage,
  { userId }: AccountScope,
): Promise<ImportedImage> {
  const { addUploadedImage } = await import('../page-db/materials-db');
  const now = new Date();
  const image = {
    id,
    imageUrl: url,
    filename: file.name,
    fileSize: file.size,
    mimeType: file.type,
    width,
    height,
    fileHash,
    displayName: removeExtension(file.name),
    createdAt: now,
    lastUsedAt: now,
  };
  return { id: await addUploadedImage(image, userId), url };
}

/** Imports of pages without a host: into the account, or into the page's own database. */
import { mayCopyToCloud } from '@/lib/preferences/server-preferences';
import { removeExtension } from '@/lib/utils/file-name';
import { sha256Hex } from '@/lib/utils/hash-text';
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { drawApart } from '@/lib/utils/image/drawing-frame';
import { untilSessionIsKnown } from '@/stores/session';
import { type AccountScope, captureAccount } from '../account/account-scope';
import { noteUnkept } from '../page-db/storage-errors';
import { canSyncToCloud } from './cloud-access';
import { dispatchMaterialStored, triggerRecentMaterialsUpdate } from './material-events';
import { touchMaterialLastUsed } from './touch-material';
import { findUploadByHash, UnsupportedImageError, uploadMaterialBlob } from './upload-material';

export interface ImportedImage {
  /** The service's, or one that begins with "local-". */
  readonly id: string;
  readonly url: string;
}

export interface PageImportOptions {
  /** Whoever imports several files names the account for which the first one came. */
  readonly account?: AccountScope;
  /** Fails when it can't be stored: to have it later is what it is imported for. */
  readonly mustBeKept?: boolean;
}

interface ReadImage {
  /** For the page's own database. */
  readonly id: string;
  readonly file: File;
  readonly url: string;
  readonly fileHash: string;
  readonly width: number;
  readonly height: number;
}

/**
 * An image that can be stored nowhere is still there as long as the page; one that came before it was known who is signed
 * in is stored when it is, for whoever that turns out to be. Fails for what is no picture, and when
 * somebody else is signed in at the end.
 */
export async function importFileInPage(
  file: File,
  { account = captureAccount(), mustBeKept = false }: PageImportOptions = {},
): Promise<ImportedImage> {
  const read = await readFile(file);
  const { id, url } = read;
  if (!account.isKnown) {
    const stored = untilSessionIsKnown().then(() => storeImage(read, captureAccount()));
    if (mustBeKept) return stored;
    stored.then((image) => {
      dispatchMaterialStored({ ...image, displayName: removeExtension(file.name), formerUrl: url });
      triggerRecentMaterialsUpdate();
    }, warn);
    return { id, url };
  }
  const image = await storeImage(read, account).catch((error): ImportedImage => {
    if (mustBeKept) throw error;
    warn(error);
    return { id, url };
  });
  if (!account.isCurrent()) throw new Error('The account has changed during the import');
  return image;
}

function warn(error: unknown): void {
  console.warn('Failed to keep the image in this browser:', error);
  noteUnkept(error);
}

async function readFile(file: File): Promise<ReadImage> {
  const { width, height } = await drawApart(file, [], file.name);
  const [url, bytes] = await Promise.all([readAsDataUrl(file), file.arrayBuffer()]);
  const { createLocalImageId } = await import('../page-db/materials-db');
  return { id: createLocalImageId(), file, url, fileHash: await sha256Hex(bytes), width, height };
}

/**
 * The image of a user who is signed in and allows it goes into the account. When that fails, the page keeps it and
 * sends it again later.
 */
async function storeImage(image: ReadImage, account: AccountScope): Promise<ImportedImage> {
  if (!account.isCurrent() || !canSyncToCloud()) return keepInPage(image, account);
  try {
    if (await mayCopyToCloud(account.expectedNamespace)) {
      const known = await findUploadByHash(image.fileHash, account.expectedNamespace);
      if (known) {
        touchMaterialLastUsed(known.id, 'uploaded');
        return known;
      }
      if (account.isCurrent()) return await uploadToAccount(image, account);
    }
  } catch (error) {
    console.warn('Failed to upload:', error);
    if (!(error instanceof UnsupportedImageError)) {
      const { addPendingUpload } = await import('../page-db/materials-db');
      await addPendingUpload(image.file, account.userId, String(error));
    }
  }
  return keepInPage(image, account);
}

async function uploadToAccount({ file }: ReadImage, { expectedNamespace }: AccountScope): Promise<ImportedImage> {
  const image = await uploadMaterialBlob(file, { fileName: file.name, mimeType: file.type, expectedNamespace });
  if (!image) throw new Error('Failed to upload image');
  return { id: image.id, url: image.url };
}

/** Fails where there is no storage, or none left. */
async function keepInPage(
  { id, file, url, fileHash, width, height }: ReadImage,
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

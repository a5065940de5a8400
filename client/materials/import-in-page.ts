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
import { findUploadByHash, uploadMaterialBlob } from './upload-material';

export interface ImportedImage {
  /** The service's, or one that begins with "local-". */
  readonly id: string;
  readonly url: string;
}

export interface PageImport extends ImportedImage {
  /** Resolves when the account has it, or can't have it yet. Absent for what isn't meant for one. */
  readonly sent?: Promise<void>;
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
 * Shown at once, and kept here; the account gets it in its own time, and lists hear of it then by `material-stored`. An
 * image that can be stored nowhere is still there as long as the page; one that came before it was known who is signed in
 * is stored when it is, for whoever that turns out to be. Fails for what is no picture, and when somebody else is signed
 * in at the end.
 */
export async function importFileInPage(
  file: File,
  { account = captureAccount(), mustBeKept = false }: PageImportOptions = {},
): Promise<PageImport> {
  const read = await readFile(file);
  const { id, url } = read;
  if (!account.isKnown) {
    const stored = untilSessionIsKnown().then(() => storeImage(read, captureAccount(), mustBeKept));
    if (mustBeKept) return stored;
    stored.then((image) => tellStored(read, image), warn);
    return { id, url };
  }
  const image = await storeImage(read, account, mustBeKept).catch((error): PageImport => {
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
 * Keeps it here. That of a user who is signed in and allows it also waits to be sent into the account, and is sent at once.
 */
async function storeImage(image: ReadImage, account: AccountScope, mustBeKept = false): Promise<PageImport> {
  const { userId } = account;
  if (!userId || !account.isCurrent() || !canSyncToCloud()) return keepInPage(image, account);
  const { addPendingUpload } = await import('../page-db/materials-db');
  let waitingId: string;
  try {
    waitingId = await addPendingUpload(image.file, userId, '');
  } catch (error) {
    return sendUnkept(image, account, { mustBeKept, reason: error });
  }
  const kept = await keepUntilSent(image, account);
  const { sendAtOnce } = await import('../page-db/pending-uploads');
  return { ...kept, sent: sendAtOnce(waitingId, userId).catch(warn) };
}

/** What a guest left stays the guest's. */
async function keepUntilSent(image: ReadImage, account: AccountScope): Promise<ImportedImage> {
  const { id, url, fileHash } = image;
  const { findUploadedImageByHash, updateUploadedImageLastUsed } = await import('../page-db/materials-db');
  const known = await findUploadedImageByHash(fileHash, account.userId);
  if (!known) return keepInPage(image, account).catch(() => ({ id, url }));
  await updateUploadedImageLastUsed(known.id, account.userId);
  return { id: known.id, url };
}

/** Without storage, or on a full disk, the account is the only place for it. */
async function sendUnkept(
  image: ReadImage,
  account: AccountScope,
  { mustBeKept, reason }: { readonly mustBeKept: boolean; readonly reason: unknown },
): Promise<PageImport> {
  const sending = uploadToAccount(image, account).catch((error) => {
    console.warn('Failed to upload:', error);
    throw reason;
  });
  if (mustBeKept) return sending;
  const { id, url } = image;
  return { id, url, sent: sending.then((stored) => tellStored(image, stored), warn) };
}

async function uploadToAccount({ file, fileHash }: ReadImage, account: AccountScope): Promise<ImportedImage> {
  const { expectedNamespace } = account;
  const upload = { fileName: file.name, mimeType: file.type, expectedNamespace };
  if (!(await mayCopyToCloud(expectedNamespace))) throw new Error('Cloud sync is off');
  const image = (await findUploadByHash(fileHash, expectedNamespace)) ?? (await uploadMaterialBlob(file, upload));
  if (!image) throw new Error('Failed to upload image');
  return { id: image.id, url: image.url };
}

/** The editor may show it by the id and address that it had at first. */
function tellStored({ id: formerId, file, url: formerUrl }: ReadImage, { id, url }: ImportedImage): void {
  if (id !== formerId) dispatchMaterialStored({ id, url, displayName: removeExtension(file.name), formerUrl });
  triggerRecentMaterialsUpdate();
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

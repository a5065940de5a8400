/** Where images go that come in without a host: into the account, or into the page's own database. */
import { removeExtension } from '@/lib/utils/file-name';
import { sha256Hex } from '@/lib/utils/hash-text';
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import type { AccountScope } from '../account/account-scope';
import { canSyncToCloud } from './cloud-access';
import { touchMaterialLastUsed } from './touch-material';
import { findUploadByHash, uploadMaterialBlob } from './upload-material';

export interface BroughtImage {
  /** The service's, or one that begins with "local-". */
  readonly id: string;
  readonly url: string;
}

export interface PixelSize {
  readonly width: number;
  readonly height: number;
}

export interface BringInOptions {
  /** Takes the account's own copy, if there is one, in place of a second. */
  readonly mayReuse?: boolean;
}

const loadDatabase = () => import('../page-db/materials-db');

/**
 * The image of a user who is signed in and allows it goes into the account. When that fails, the page keeps it and
 * sends it again later. Fails when there is no place for it at all.
 */
export async function bringInImage(
  file: File,
  account: AccountScope,
  { mayReuse = false }: BringInOptions = {},
): Promise<BroughtImage> {
  if (!account.isCurrent() || !canSyncToCloud()) return keepInPage(file, account);
  try {
    const known = mayReuse ? await findUploadByHash(await hashFile(file), account.expectedNamespace) : null;
    if (known) {
      touchMaterialLastUsed(known.id, 'uploaded');
      return known;
    }
    if (account.isCurrent()) return await uploadToAccount(file, account);
  } catch (error) {
    console.warn('Failed to upload, will try again later:', error);
    const { addPendingUpload } = await loadDatabase();
    await addPendingUpload(file, account.userId, String(error));
  }
  return keepInPage(file, account);
}

export async function uploadToAccount(file: File, { expectedNamespace }: AccountScope): Promise<BroughtImage> {
  const image = await uploadMaterialBlob(file, { fileName: file.name, mimeType: file.type, expectedNamespace });
  if (!image) throw new Error('Failed to upload image');
  return { id: image.id, url: image.url };
}

/** Fails where there is no storage, or none left. */
export async function keepInPage(
  file: File,
  { userId }: Pick<AccountScope, 'userId'>,
  size?: PixelSize,
): Promise<BroughtImage> {
  const { addUploadedImage, createLocalImageId } = await loadDatabase();
  const [url, fileHash] = await Promise.all([readAsDataUrl(file), hashFile(file)]);
  const now = new Date();
  const image = {
    id: createLocalImageId(),
    imageUrl: url,
    filename: file.name,
    fileSize: file.size,
    mimeType: file.type,
    width: size?.width ?? null,
    height: size?.height ?? null,
    fileHash,
    displayName: removeExtension(file.name),
    createdAt: now,
    lastUsedAt: now,
  };
  return { id: await addUploadedImage(image, userId), url };
}

const hashFile = async (file: File): Promise<string> => sha256Hex(await file.arrayBuffer());

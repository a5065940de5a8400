/**
 * Brings images into pages without a host: into the account where that is allowed, else into the browser's own storage.
 * An image that can be stored nowhere is still there as long as the page.
 */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { errorMessage } from '@/desktop/shared/data';
import { sha256Hex } from '@/lib/utils/hash-text';
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { isRecord } from '@/lib/utils/records';
import { type AccountScope, captureAccount } from '../account/account-scope';
import {
  addPendingUpload,
  addUploadedImage,
  createLocalImageId,
  type UploadedImageRecord,
} from '../page-db/materials-db';
import { canSyncToCloud } from './cloud-access';
import { touchMaterialLastUsed } from './touch-material';

export interface PageImage {
  /** The cloud's; of an image that lies here only, one that begins with "local-". */
  readonly id: string;
  readonly assetUrl: string;
  readonly displayName: string | null;
}

export interface PageImportOptions {
  /** Fails when it can't be stored: to have it later is what it is imported for. */
  readonly mustBeKept?: boolean;
}

type NewRecord = Omit<UploadedImageRecord, 'storageUserId'>;

/** Fails for what is no picture, and when somebody else is signed in at the end. */
export async function importFileToPage(file: File, { mustBeKept = false }: PageImportOptions = {}): Promise<PageImage> {
  const account = captureAccount();
  const record = await createUploadedImage(file);
  const image =
    (canSyncToCloud() && (await uploadToAccount(file, record, account))) ||
    (await keepInPage(record, account, mustBeKept));
  if (!account.isCurrent()) throw new Error('The account changed during the import');
  return image;
}

/** The record under which the page's own database keeps an image file. */
export async function createUploadedImage(file: File, displayName: string | null = null): Promise<NewRecord> {
  const [imageUrl, fileHash] = await Promise.all([readAsDataUrl(file), file.arrayBuffer().then(sha256Hex)]);
  const { naturalWidth, naturalHeight } = await loadPicture(imageUrl, `${file.name} is no picture`);
  const now = new Date();
  return {
    id: createLocalImageId(),
    imageUrl,
    filename: file.name,
    fileSize: file.size,
    mimeType: file.type,
    width: naturalWidth || null,
    height: naturalHeight || null,
    fileHash,
    userId: null,
    editSetId: null,
    iterationIdx: null,
    displayName,
    createdAt: now,
    lastUsedAt: now,
  };
}

async function keepInPage(record: NewRecord, account: AccountScope, mustBeKept: boolean): Promise<PageImage> {
  const { imageUrl: assetUrl, displayName = null } = record;
  try {
    return {
      id: account.isCurrent() ? await addUploadedImage(record, account.userId) : record.id,
      assetUrl,
      displayName,
    };
  } catch (error) {
    if (mustBeKept) throw error;
    console.warn('[Materials] Failed to keep the image in this browser:', error);
    return { id: record.id, assetUrl, displayName };
  }
}

/** Null when it failed: then it is tried again later. */
async function uploadToAccount(file: File, { fileHash }: NewRecord, account: AccountScope): Promise<PageImage | null> {
  try {
    const known = await findInAccount(fileHash ?? '', account);
    if (known) touchMaterialLastUsed(known.id, 'uploaded');
    return known ?? (await upload(file, account));
  } catch (error) {
    console.warn('[Materials] Failed to upload the image, trying again later:', error);
    if (account.isCurrent()) await queueUpload(file, account, errorMessage(error, 'Upload failed'));
    return null;
  }
}

/** The same bytes again are the image that is there. */
async function findInAccount(fileHash: string, { expectedNamespace }: AccountScope): Promise<PageImage | null> {
  const response = await universalFetch(`/api/upload/by-hash?hash=${fileHash}`, { expectedNamespace });
  if (response.status === 404) return null;
  return readImage(response);
}

async function upload(file: File, { expectedNamespace, isCurrent }: AccountScope): Promise<PageImage> {
  if (!isCurrent()) throw new Error('The account changed during the import');
  const body = new FormData();
  body.append('file', file);
  const image = await readImage(await universalFetch('/api/upload', { method: 'POST', body, expectedNamespace }));
  if (!image) throw new Error('The service did not keep the image');
  return image;
}

async function readImage(response: Response): Promise<PageImage | null> {
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const answer: unknown = await response.json();
  const { id, imageUrl, displayName } = isRecord(answer) && isRecord(answer.image) ? answer.image : {};
  if (typeof id !== 'string' || typeof imageUrl !== 'string') return null;
  return { id, assetUrl: imageUrl, displayName: typeof displayName === 'string' ? displayName : null };
}

async function queueUpload(file: File, { userId }: AccountScope, reason: string): Promise<void> {
  try {
    await addPendingUpload(file, userId, reason);
  } catch (error) {
    console.warn('[Materials] Failed to remember the upload:', error);
  }
}

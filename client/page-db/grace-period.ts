/** While a paid plan is in its grace period, the page also downloads the user's uploaded images. */
import type { UniversalFetchOptions } from '@/desktop/bridge/universal-fetch.page';
import { toUserNamespace } from '@/desktop/shared/status';
import type { UploadedMaterialItem } from '@/lib/materials/library-items';
import { isRecord } from '@/lib/utils/records';
import { parseCloudPage } from '../materials/library/cloud-lists';
import { lowPriorityFetch } from '../page/low-priority-fetch';
import type { CloudUploadedImageRef } from './cloud-images';
import { syncManager } from './sync-manager';

const PAGE_SIZE = 100;

export async function downloadUploadsInGracePeriod(userId: string, signal: AbortSignal): Promise<void> {
  const request = { signal, expectedNamespace: toUserNamespace(userId) };
  const response = await lowPriorityFetch('/api/subscription/grace-period', request);
  const body: unknown = response.ok ? await response.json() : null;
  if (!isRecord(body) || body.isActive !== true || signal.aborted) return;
  console.log('[AIGeneratorPanel] Grace period active, syncing uploaded images...');
  const images = await readUploads(request);
  if (!images || signal.aborted) return;
  await syncManager.syncUploadedImagesFromCloud(images, userId);
  if (signal.aborted) return;
  console.log(`[AIGeneratorPanel] Queued ${images.length} uploaded images for grace period sync`);
  // Each sync copies exports only once, after its downloads: a new one is needed for the exports of these images.
  syncManager.startSync(userId);
}

/** Resolves to null when the service refuses a request. */
async function readUploads(request: UniversalFetchOptions): Promise<readonly CloudUploadedImageRef[] | null> {
  const images: CloudUploadedImageRef[] = [];
  for (let offset = 0; ; ) {
    const response = await lowPriorityFetch(`/api/upload?limit=${PAGE_SIZE}&offset=${offset}`, request);
    if (!response.ok) return null;
    const { items, length, total } = parseCloudPage(await response.json(), 'uploaded');
    images.push(...items.flatMap(({ item }) => ('fileSize' in item ? toDownload(item) : [])));
    offset += length;
    if (length === 0 || offset >= total) return images;
  }
}

function toDownload(image: UploadedMaterialItem): CloudUploadedImageRef {
  const { id, imageUrl, filename, displayName, fileSize, mimeType, width, height, editSetId, createdAt } = image;
  return { id, url: imageUrl, filename, displayName, fileSize, mimeType, width, height, editSetId, createdAt };
}

/** While a paid plan is in its grace period, the page gets its user's uploaded images, too. */
import { toUserNamespace } from '@/desktop/shared/status';
import type { UploadedMaterialItem } from '@/lib/materials/library-items';
import { isRecord } from '@/lib/utils/records';
import { parseCloudPage } from '../materials/library/cloud-lists';
import { lowPriorityFetch } from '../page/low-priority-fetch';
import type { CloudUploadedImageRef } from './cloud-images';
import { syncManager } from './sync-manager';

export async function keepUploadsInGracePeriod(userId: string, signal: AbortSignal): Promise<void> {
  const request = { signal, expectedNamespace: toUserNamespace(userId) };
  const status = await lowPriorityFetch('/api/subscription/grace-period', request);
  const answer: unknown = status.ok ? await status.json() : null;
  if (!isRecord(answer) || answer.isActive !== true || signal.aborted) return;
  console.log('[AIGeneratorPanel] Grace period active, syncing uploaded images...');
  syncManager.startSync(userId);

  const response = await lowPriorityFetch('/api/materials/all?limit=100', request);
  if (!response.ok) return;
  const { items } = parseCloudPage(await response.json(), 'all');
  const images = items.flatMap(({ item }) => ('fileSize' in item ? toDownload(item) : []));
  if (images.length === 0 || signal.aborted) return;
  await syncManager.syncUploadedImagesFromCloud(images, userId);
  console.log(`[AIGeneratorPanel] Queued ${images.length} uploaded images for grace period sync`);
}

function toDownload(image: UploadedMaterialItem): CloudUploadedImageRef {
  const { id, imageUrl, filename, displayName, fileSize, mimeType, width, height, editSetId, createdAt } = image;
  return { id, url: imageUrl, filename, displayName, fileSize, mimeType, width, height, editSetId, createdAt };
}

/** Copies of the account's AI images, which pages without a host keep for when the cloud can't be reached. */
import { numberOrNull, textOrNull } from '@/lib/utils/records';
import { getSessionUserId } from '@/stores/session';
import type { CloudAiImageRef } from '../page-db/cloud-images';
import { getLocalBlobUrl } from '../page-db/materials-db';
import { syncManager } from '../page-db/sync-manager';
import type { CloudMaterialRecord } from '../sync/read-cloud-records';

/** Queues missing images for download in idle moments. */
export async function copyAiImages(records: readonly CloudMaterialRecord[], userId: string): Promise<void> {
  const images = records.filter(({ type }) => type === 'ai').map(toDownload);
  if (images.length === 0 || userId !== getSessionUserId()) return;
  try {
    await syncManager.syncFromCloudResults(images, userId);
  } catch (error) {
    console.error('[SyncManager] Failed to queue download:', error);
  }
}

/** Object URLs by image id. They are never revoked, because the editor may be using one. */
const urls = new Map<string, string>();

export async function getCopyUrl(id: string): Promise<string | null> {
  const url = urls.get(id) ?? (await getLocalBlobUrl(id));
  if (!url) return null;
  urls.set(id, url);
  return url;
}

function toDownload(record: CloudMaterialRecord): CloudAiImageRef {
  const { id, imageUrl, displayName, prompt, generationMeta, createdAt, details } = record;
  const { editSetId, iterationIdx, model } = details;
  return {
    id,
    url: imageUrl,
    displayName,
    prompt: generationMeta?.userDescription || prompt,
    createdAt,
    editSetId: textOrNull(editSetId),
    iterationIdx: numberOrNull(iterationIdx),
    model: textOrNull(model),
  };
}

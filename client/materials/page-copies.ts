/** The copies that pages without a host keep of the account's AI images, for when the cloud doesn't answer. */
import { numberOrNull, textOrNull } from '@/lib/utils/records';
import { getSessionUserId } from '@/stores/session';
import type { CloudAiImageRef } from '../page-db/cloud-images';
import { getLocalBlobUrl } from '../page-db/materials-db';
import { syncManager } from '../page-db/sync-manager';
import type { CloudMaterialRecord } from '../sync/read-cloud-records';

/** Those that aren't here yet are downloaded when there is time. */
export async function copyAiImages(records: readonly CloudMaterialRecord[], userId: string): Promise<void> {
  const images = records.filter(({ type }) => type === 'ai').map(toDownload);
  if (images.length === 0 || userId !== getSessionUserId()) return;
  try {
    await syncManager.syncFromCloudResults(images, userId);
  } catch (error) {
    console.error('[SyncManager] Failed to queue download:', error);
  }
}

/** They last as long as the page: the editor may be at work on one. */
const urls = new Map<string, string>();

/** Null when there is no copy. */
export async function getCopyUrl(id: string): Promise<string | null> {
  const url = urls.get(id) ?? (await getLocalBlobUrl(id));
  if (!url) return null;
  urls.set(id, url);
  return url;
}

function toDownload({ id, imageUrl, displayName, prompt, createdAt, details }: CloudMaterialRecord): CloudAiImageRef {
  const { editSetId, iterationIdx, model } = details;
  return {
    id,
    url: imageUrl,
    displayName,
    prompt,
    createdAt,
    editSetId: textOrNull(editSetId),
    iterationIdx: numberOrNull(iterationIdx),
    model: textOrNull(model),
  };
}

import { type AiJobOrder, type JobRegistry, type OrderedAiJob, orderAiJob } from '@/client/ai/order-job';
import { AiQueueRefusal } from '@/client/ai/queue-job';
import { needsTemporaryUpload, uploadTemporarySourceImage } from '@/client/ai/temporary-upload';
import { hashText } from '@/lib/utils/hash-text';
import type { ImageSourceType } from '@/stores/ui';

export interface SourceImage {
  readonly sourceImageUrl: string;
  readonly sourceImageId: string | null;
  readonly sourceImageR2Key?: string | null;
  readonly sourceType: ImageSourceType;
}

interface ImageOrder extends Omit<AiJobOrder, 'source' | 'createBody'> {
  readonly image: SourceImage;
  /** For the file that the service gets when it doesn't have the image. */
  readonly uploadName: string;
  /** What the request says beside the image. */
  readonly fields: Readonly<Record<string, unknown>>;
}

/** By it a running job is found again. Without a host, an address may be the whole image. */
export async function nameSource({
  sourceImageId,
  sourceImageUrl,
}: {
  readonly sourceImageId?: string | null;
  readonly sourceImageUrl: string;
}): Promise<string> {
  return sourceImageId || (sourceImageUrl.startsWith('data:') ? hashText(sourceImageUrl) : sourceImageUrl);
}

/**
 * Orders work on one image. The service may not have it, or no longer, when another device has deleted it: then what this
 * device has goes along, under the id by which earlier results are found.
 */
export async function orderForImage(jobs: JobRegistry, order: ImageOrder): Promise<OrderedAiJob> {
  const { image, uploadName, fields, ...rest } = order;
  const { sourceImageUrl, sourceImageId, sourceImageR2Key, sourceType } = image;
  const upload = async () => {
    const name = `${uploadName}-${Date.now()}.png`;
    return (await uploadTemporarySourceImage(sourceImageUrl, name, order.account.expectedNamespace)).r2Key;
  };
  const source = await nameSource(image);
  const place = (findKey: () => Promise<string | undefined>) =>
    orderAiJob(jobs, {
      ...rest,
      source,
      createBody: async () => ({
        sourceImageId: sourceImageId || undefined,
        sourceImageR2Key: await findKey(),
        sourceType,
        ...fields,
      }),
    });
  const isUnknown = !sourceImageR2Key && needsTemporaryUpload(sourceImageId, sourceImageUrl);
  try {
    return await place(isUnknown ? upload : async () => sourceImageR2Key || undefined);
  } catch (error) {
    if (isUnknown || !(error instanceof AiQueueRefusal) || error.status !== 400) throw error;
    const key = await upload().catch(() => null);
    if (!key) throw error;
    return place(async () => key);
  }
}

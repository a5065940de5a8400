import { type AiJobOrder, type JobRegistry, type OrderedAiJob, orderAiJob } from '@/client/ai/order-job';
import { needsTemporaryUpload, uploadTemporarySourceImage } from '@/client/ai/temporary-upload';
import type { ImageSourceType } from '@/stores/ui';

export interface SourceImage {
  readonly sourceImageUrl: string;
  readonly sourceImageId: string | null;
  readonly sourceImageR2Key?: string | null;
  readonly sourceType: ImageSourceType;
}

interface ImageOrder extends Omit<AiJobOrder, 'source' | 'createBody' | 'createBodyWithCopy'> {
  readonly image: SourceImage;
  /** The name of the file that is uploaded when the service doesn't have the image. */
  readonly uploadName: string;
  /** The request's fields besides the image. */
  readonly fields: Readonly<Record<string, unknown>>;
}

/** Returns the key by which a running job is found again. */
export const getSourceKey = ({
  sourceImageId,
  sourceImageUrl,
}: {
  readonly sourceImageId?: string | null;
  readonly sourceImageUrl: string;
}): string => sourceImageId || sourceImageUrl;

/**
 * Orders work on one image, and uploads it if necessary. Its id is also sent because earlier results are found by it.
 */
export function orderForImage(jobs: JobRegistry, order: ImageOrder): Promise<OrderedAiJob> {
  const { image, uploadName, fields, ...rest } = order;
  const { sourceImageUrl, sourceImageId, sourceImageR2Key, sourceType } = image;
  const upload = async () => {
    const name = `${uploadName}-${Date.now()}.png`;
    return (await uploadTemporarySourceImage(sourceImageUrl, name, order.account.expectedNamespace)).r2Key;
  };
  const describe = (key: string | undefined) => ({
    sourceImageId: sourceImageId || undefined,
    sourceImageR2Key: key,
    sourceType,
    ...fields,
  });
  const isUnknown = !sourceImageR2Key && needsTemporaryUpload(sourceImageId, sourceImageUrl);
  return orderAiJob(jobs, {
    ...rest,
    source: getSourceKey(image),
    createBody: async () => describe(isUnknown ? await upload() : sourceImageR2Key || undefined),
    createBodyWithCopy: async () => {
      const key = isUnknown ? null : await upload().catch(() => null);
      return key ? describe(key) : null;
    },
  });
}

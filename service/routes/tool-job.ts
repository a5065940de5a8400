// Starts a job that creates one image from another.
import type { ImageFile } from '../images/image-file';
import type { SignedInCall } from '../server/call';
import { getImageUrl, type NewAiImage, type StoredImage } from '../state/images';
import type { Job, JobOrder } from '../state/jobs';

/**
 * The order fields go to the job unchanged, while source, draw and details are used only when the
 * result is stored.
 */
export interface ToolJob extends Pick<JobOrder, 'type' | 'prompt' | 'model' | 'price' | 'description'> {
  readonly source: StoredImage;
  readonly draw: () => Promise<ImageFile>;
  readonly details?: Pick<NewAiImage, 'displayName' | 'editSetId' | 'iterationIdx'>;
}

export function startToolJob({ state, account }: SignedInCall, { source, draw, details, ...order }: ToolJob): Job {
  return state.jobs.start({
    ...order,
    account,
    count: 1,
    work: async (_, { id: jobId }) => {
      const file = await draw();
      // The image is added only once draw has succeeded, so a failed job leaves none behind.
      // Details are spread last and add to the fields from the order.
      return () => {
        const { prompt, model } = order;
        const sourceImageUrl = getImageUrl(source);
        const image = account.images.addAi({ file, prompt, model, jobId, sourceImageUrl, ...details });
        return { imageId: image.id, image: { id: image.id, url: getImageUrl(image) } };
      };
    },
  });
}

/**
 * Jobs started here have a count of 1, so the first prediction stands for the whole job.
 */
export const describeToolJob = ({ id, predictions }: Job) => ({ jobId: id, predictionId: predictions[0]?.id ?? '' });

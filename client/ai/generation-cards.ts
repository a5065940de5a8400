// The panel's cards for running and failed generations.
import type { ActiveGenerationPrediction, AiGeneratorResult } from '@/stores/generator';
import type { AiPredictionRecord, AiResultsPage } from './prediction-records';

export const createPlaceholderCard = (id: string): AiGeneratorResult => ({ id, url: '', isPlaceholder: true });

export interface RestoredPredictions {
  readonly predictions: readonly ActiveGenerationPrediction[];
  readonly placeholders: readonly AiGeneratorResult[];
}

/** Converts the running jobs that the service reports into predictions to follow, with their placeholder cards. */
export function buildRestoredPredictions(records: readonly AiPredictionRecord[] = []): RestoredPredictions {
  const predictions = records
    .filter(({ type }) => type !== 'upscale') // followed by the upscale dialog instead
    .map(({ predictionId, jobId, createdAt, generationMeta }) => ({
      predictionId,
      jobId,
      skeletonId: `restored-${predictionId}`,
      startTime: createdAt ?? Date.now(),
      generationMeta,
    }));
  return { predictions, placeholders: predictions.map(({ skeletonId }) => createPlaceholderCard(skeletonId)) };
}

export function buildFailedJobCards({ failedJobs }: Pick<AiResultsPage, 'failedJobs'>): AiGeneratorResult[] {
  return failedJobs.flatMap(({ jobId, numImages }) =>
    Array.from({ length: Math.max(1, numImages) }, (_, index) => ({
      id: `failed-${jobId}-${index}`,
      url: '',
      isPlaceholder: false,
      isFailed: true,
      jobId,
    })),
  );
}

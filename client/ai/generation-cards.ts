// The panel's cards for what isn't there yet, and for what never will be.
import type { ActiveGenerationPrediction, AiGeneratorResult } from '@/stores/generator';
import type { AiPredictionRecord, AiResultsPage } from './prediction-records';

export const createPlaceholderCard = (id: string): AiGeneratorResult => ({ id, url: '', isPlaceholder: true });

export interface RestoredPredictions {
  readonly predictions: readonly ActiveGenerationPrediction[];
  readonly placeholders: readonly AiGeneratorResult[];
}

/** Picks up what the service reports as running. */
export function buildRestoredPredictions(records: readonly AiPredictionRecord[] = []): RestoredPredictions {
  const predictions = records
    .filter(({ type }) => type !== 'upscale') // its own dialog follows it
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

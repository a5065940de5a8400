// The service's records of running and finished AI jobs.
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { GenerationMeta } from '@/desktop/shared/materials';
import type { StorageNamespace } from '@/desktop/shared/status';
import { normalizeGenerationMeta } from '@/lib/ai/stored-generation-meta';
import { getJobEnd } from '@/lib/operations/job-states';
import { isNonEmptyText, isRecord, nonEmptyText, numberOrUndefined, toNumber, toText } from '@/lib/utils/records';
import { normalizeTimestampMs } from '../materials/cloud-records';
import type { AiJobUpdate } from './job-updates';

export interface AiPredictionRecord {
  readonly predictionId: string;
  readonly jobId: string;
  /** `getJobEnd` tells which statuses are final. */
  readonly status: string;
  /** Set once the image exists. */
  readonly imageId?: string;
  readonly imageUrl?: string;
  readonly lastError?: string;
  /** The kind of job, such as "generation" or "upscale". */
  readonly type: string;
  readonly model?: string;
  /** Milliseconds since 1970. Null when the service omits it. */
  readonly createdAt: number | null;
  readonly generationMeta?: GenerationMeta;
}

export interface AiResultRecord {
  readonly id: string;
  readonly url: string;
  /** Absent unless requested. */
  readonly generationMeta?: GenerationMeta;
  readonly editSetId?: string | null;
  /** 0 for the first image of an edit set. */
  readonly iterationIdx?: number | null;
  readonly jobId?: string;
  readonly createdAt: number | null;
}

/** A job as a whole, with all its predictions. */
export interface AiJobRecord {
  readonly jobId: string;
  /** `getJobEnd` tells which statuses are final. */
  readonly status: string;
  readonly lastError?: string;
}

export interface FailedAiJob {
  readonly jobId: string;
  readonly numImages: number;
}

const MAX_IMAGES_PER_JOB = 10;

export interface AiResultsPage {
  readonly results: readonly AiResultRecord[];
  readonly pagination: {
    readonly total: number;
    readonly limit: number;
    readonly offset: number;
    readonly hasMore: boolean;
  };
  readonly hasActiveJobs: boolean;
  readonly failedJobs: readonly FailedAiJob[];
  /** Null when the service doesn't list the running ones. */
  readonly activePredictions: readonly AiPredictionRecord[] | null;
}

/** Requests the given predictions, or all running ones. Parse the response with `parsePredictions`. */
export function requestPredictions(
  predictionIds?: readonly string[],
  expectedNamespace?: StorageNamespace,
): Promise<Response> {
  const query = predictionIds ? `?${new URLSearchParams({ predictionIds: predictionIds.join(',') })}` : '';
  return universalFetch(`/api/ai/predictions${query}`, { cache: 'no-store', expectedNamespace });
}

export const parsePredictions = (body: unknown): readonly AiPredictionRecord[] =>
  parseList(isRecord(body) ? body.predictions : null, parsePrediction);

/** Parse the response with `parseJobs`. The service omits unknown jobs. */
export const requestJobs = (
  jobIds: readonly string[],
  expectedNamespace: StorageNamespace,
  signal?: AbortSignal,
): Promise<Response> =>
  universalFetch(`/api/ai/jobs?${new URLSearchParams({ jobIds: jobIds.join(',') })}`, {
    cache: 'no-store',
    expectedNamespace,
    signal,
  });

export const parseJobs = (body: unknown): readonly AiJobRecord[] =>
  parseList(isRecord(body) ? body.jobs : null, parseJob);

/** Converts a polled record into the update that the socket would have sent. */
export const toJobUpdate = ({
  predictionId,
  status,
  imageId,
  imageUrl,
  lastError,
}: Pick<AiPredictionRecord, 'predictionId' | 'status' | 'imageId' | 'imageUrl' | 'lastError'>): AiJobUpdate => ({
  type: `prediction_${getJobEnd(status) ?? 'processing'}`,
  predictionId,
  status,
  imageId,
  imageUrl,
  lastError,
  timestamp: Date.now(),
});

export function parseAiResultsPage(value: unknown): AiResultsPage {
  if (!isRecord(value)) throw new Error('The service sent an invalid list of AI results.');
  const results = parseList(value.results, parseResult);
  const pagination = isRecord(value.pagination) ? value.pagination : {};
  return {
    results,
    pagination: {
      total: numberOrUndefined(pagination.total) ?? results.length,
      limit: numberOrUndefined(pagination.limit) ?? results.length,
      offset: toNumber(pagination.offset),
      hasMore: pagination.hasMore === true,
    },
    hasActiveJobs: Array.isArray(value.activeJobs) && value.activeJobs.length > 0,
    failedJobs: parseList(value.failedJobs, parseFailedJob),
    activePredictions: Array.isArray(value.activePredictions)
      ? parseList(value.activePredictions, parsePrediction)
      : null,
  };
}

type Fields = Readonly<Record<string, unknown>>;

/** Skips unreadable entries. */
const parseList = <Entry>(value: unknown, parse: (fields: Fields) => Entry | null): Entry[] =>
  (Array.isArray(value) ? value : []).flatMap((entry) => (isRecord(entry) && parse(entry)) || []);

function parsePrediction(fields: Fields): AiPredictionRecord | null {
  const predictionId = nonEmptyText(fields.predictionId);
  const jobId = nonEmptyText(fields.jobId);
  const image = isRecord(fields.image) ? fields.image : {};
  const [id, url] = [nonEmptyText(image.id), nonEmptyText(image.url)];
  if (!predictionId || !jobId) return null;
  return {
    predictionId,
    jobId,
    status: toText(fields.status),
    type: toText(fields.type),
    model: nonEmptyText(fields.model),
    createdAt: normalizeTimestampMs(fields.createdAt),
    // The service may omit `imageId` when it sends the whole image.
    ...(id && url ? { imageId: id, imageUrl: url } : { imageId: nonEmptyText(fields.imageId) }),
    lastError: nonEmptyText(fields.lastError),
    generationMeta: normalizeGenerationMeta(fields.generationMeta) ?? undefined,
  };
}

function parseJob({ jobId, status, lastError }: Fields): AiJobRecord | null {
  return isNonEmptyText(jobId) ? { jobId, status: toText(status), lastError: nonEmptyText(lastError) } : null;
}

function parseResult(fields: Fields): AiResultRecord | null {
  const [id, url] = [nonEmptyText(fields.id), nonEmptyText(fields.url)];
  if (!id || !url) return null;
  return {
    id,
    url,
    generationMeta: normalizeGenerationMeta(fields.generationMeta) ?? undefined,
    editSetId: fields.editSetId === null ? null : nonEmptyText(fields.editSetId),
    iterationIdx: fields.iterationIdx === null ? null : numberOrUndefined(fields.iterationIdx),
    jobId: nonEmptyText(fields.jobId),
    createdAt: normalizeTimestampMs(fields.createdAt),
  };
}

function parseFailedJob(fields: Fields): FailedAiJob | null {
  const jobId = nonEmptyText(fields.jobId);
  return jobId ? { jobId, numImages: Math.min(toNumber(fields.numImages), MAX_IMAGES_PER_JOB) } : null;
}

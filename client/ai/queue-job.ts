// Queues paid AI jobs. All tools go this way; each has its own path and body.
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { getMaxConcurrentAIJobs } from '@/lib/billing/ai-limits';
import { describeError, isConnectionLoss } from '@/lib/utils/describe-error';
import { isRecord } from '@/lib/utils/records';

export type AiQueuePath =
  | '/api/ai/queue'
  | '/api/ai/edit-queue'
  | '/api/ai/upscale-queue'
  | '/api/ai/vectorize-queue'
  | '/api/ai/segment-queue';

export interface AiQueueResponse {
  readonly jobId: string;
  /** In the order of the images. */
  readonly predictionIds: readonly string[];
  /** The balance after the job was paid, in hundredths of a credit. */
  readonly creditsRemaining?: number;
  /** In credits. */
  readonly creditsReserved?: number;
  /** The set that will hold the layers of a segmentation. */
  readonly setId?: string;
  /** The set that will hold an edited image, and its place there. */
  readonly editSetId?: string;
  readonly iterationIdx?: number;
  /** The job was queued before, with the same `requestId`, and is done. */
  readonly completed?: boolean;
}

/** The service has taken no job. Any other failure leaves that open: the answer may have been lost on its way. */
export class AiQueueRefusal extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** What the service said. */
    readonly data: Readonly<Record<string, unknown>>,
  ) {
    super(message);
  }

  /** The new price in hundredths of a credit, when the old one is out of date. */
  get requiredCredits(): number | null {
    const { code, requiredCredits } = this.data;
    return code === 'price_changed' && typeof requiredCredits === 'number' ? requiredCredits : null;
  }

  get isBalanceTooLow(): boolean {
    const error = typeof this.data.error === 'string' ? this.data.error.toLowerCase() : '';
    return this.status === 402 || error === 'insufficient credits' || error === 'insufficient_credits';
  }

  /** How many tasks may run at once, when there are too many already. */
  get maxConcurrentJobs(): number | null {
    if (this.status !== 429) return null;
    const { maxConcurrentPredictions, maxConcurrentJobs } = this.data;
    const limit = [maxConcurrentPredictions, maxConcurrentJobs].find((value) => typeof value === 'number' && value > 0);
    return typeof limit === 'number' ? limit : getMaxConcurrentAIJobs();
  }
}

export async function queueAiJob(
  path: AiQueuePath,
  body: object,
  expectedNamespace?: StorageNamespace,
): Promise<AiQueueResponse> {
  return parseAiQueueResponse(await requestAiJob(path, body, expectedNamespace));
}

/** For tools whose answer may be something else than a job. */
export async function requestAiJob(
  path: AiQueuePath,
  body: object,
  expectedNamespace?: StorageNamespace,
): Promise<Readonly<Record<string, unknown>>> {
  const response = await universalFetch(path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    expectedNamespace,
  });
  const answer: unknown = await response.json();
  const data = isRecord(answer) ? answer : {};
  if (!response.ok) {
    const message = [data.error, data.message].find((text) => typeof text === 'string' && text !== '');
    throw new AiQueueRefusal(String(message ?? 'Failed to queue job'), response.status, data);
  }
  return data;
}

function parseAiQueueResponse(data: Readonly<Record<string, unknown>>): AiQueueResponse {
  const { jobId, predictionId, creditsRemaining, creditsReserved, setId, completed } = data;
  const { editSetId, iterationIdx } = data;
  // The tools for a single image name one prediction instead of a list.
  const ids = Array.isArray(data.predictionIds) ? data.predictionIds : [predictionId];
  const predictionIds = ids.filter((id) => typeof id === 'string' && id !== '');
  if (typeof jobId !== 'string' || predictionIds.length === 0) throw new Error('Failed to queue job');
  return {
    jobId,
    predictionIds,
    ...(typeof creditsRemaining === 'number' && { creditsRemaining }),
    ...(typeof creditsReserved === 'number' && { creditsReserved }),
    ...(typeof setId === 'string' && { setId }),
    ...(typeof editSetId === 'string' && editSetId && { editSetId }),
    ...(typeof iterationIdx === 'number' && { iterationIdx }),
    ...(completed === true && { completed }),
  };
}

/** What the user reads. These texts come from the dictionary, all others from the service. */
export function describeQueueError(error: unknown, { concurrentJobLimitMessage, network }: QueueErrorTexts): string {
  const limit = error instanceof AiQueueRefusal ? error.maxConcurrentJobs : null;
  if (limit !== null) return concurrentJobLimitMessage.replace('{max}', String(limit));
  return isConnectionLoss(error) ? network : describeError(error);
}

export interface QueueErrorTexts {
  readonly concurrentJobLimitMessage: string;
  /** For requests that got no answer. */
  readonly network: string;
}

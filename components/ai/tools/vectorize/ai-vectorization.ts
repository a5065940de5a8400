import { createStore } from 'zustand';
import { type AccountScope, captureAccount } from '@/client/account/account-scope';
import type { AIWebSocketValue } from '@/client/ai/AIWebSocketProvider';
import type { AiJobUpdate } from '@/client/ai/job-updates';
import { keepResult } from '@/client/ai/keep-result';
import { requestAiJobs } from '@/client/ai/prediction-records';
import { AiQueueRefusal, describeQueueError, type QueueErrorTexts, queueAiJob } from '@/client/ai/queue-job';
import { dispatchAiResultsUpdated } from '@/client/ai/result-events';
import { sendTemporaryFile } from '@/client/ai/temporary-upload';
import type { AiVectorizeModel } from '@/lib/ai/model-types';
import { generateIconPNG } from '@/lib/generator/compositor';
import { loadImageAsDataUrl } from '@/lib/generator/load-image';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { isRecord } from '@/lib/utils/records';
import { useCreditsStore } from '@/stores/credits';
import { canPay } from '../can-pay';

/** More isn't needed to draw an icon anew. */
const SIZE = 224;

export interface AiVectorizationTexts extends QueueErrorTexts {
  readonly failed: string;
  readonly censored: string;
  readonly balanceUnavailable: string;
}

export interface AiVectorizationOrder {
  readonly sourceImageUrl: string;
  readonly processingOptions: ProcessingOptions;
  readonly displayName: string | null;
  readonly model: AiVectorizeModel;
  readonly onOpenCreditsDialog: () => void;
}

type JobRegistry = Pick<AIWebSocketValue, 'registerPrediction' | 'unregisterPrediction'>;

interface Job {
  readonly jobId: string;
  readonly predictionId: string;
  readonly account: AccountScope;
  readonly displayName: string | null;
}

interface AiVectorizationState {
  readonly isProcessing: boolean;
  /** The one that is followed. */
  readonly job: Job | null;
  readonly resultUrl: string | null;
  readonly error: string | null;
}

/**
 * Has icons redrawn as SVG by the service. It needs no dialog: what was paid is kept as a material, even when the dialog
 * was closed meanwhile.
 */
export class AiVectorization {
  readonly store = createStore<AiVectorizationState>(() => ({
    isProcessing: false,
    job: null,
    resultUrl: null,
    error: null,
  }));
  readonly #jobs: JobRegistry;
  readonly #texts: AiVectorizationTexts;

  constructor(jobs: JobRegistry, texts: AiVectorizationTexts) {
    this.#jobs = jobs;
    this.#texts = texts;
  }

  async start(order: AiVectorizationOrder): Promise<void> {
    if (this.store.getState().isProcessing) return;
    const account = captureAccount();
    this.store.setState({ isProcessing: true, error: null });
    try {
      if (!(await this.#canPay(order))) return this.store.setState({ isProcessing: false });
      this.store.setState({ resultUrl: null });
      const sourceImageR2Key = await uploadIcon(order, account);
      const body = { sourceImageR2Key, model: order.model.id };
      const queued = await queueAiJob('/api/ai/vectorize-queue', body, account.expectedNamespace);
      const [predictionId = ''] = queued.predictionIds;
      this.#follow({ jobId: queued.jobId, predictionId, account, displayName: order.displayName });
    } catch (error) {
      if (error instanceof AiQueueRefusal && error.isBalanceTooLow) {
        order.onOpenCreditsDialog();
        return this.store.setState({ isProcessing: false });
      }
      console.error('AI vectorization failed:', error);
      this.store.setState({ isProcessing: false, error: this.#describe(error) });
    }
  }

  /** For times without a socket. */
  async poll(): Promise<void> {
    const { job } = this.store.getState();
    if (!job) return;
    try {
      const records = await requestAiJobs([job.jobId], job.account.expectedNamespace);
      const record = records.find(({ jobId }) => jobId === job.jobId);
      if (record) this.#settle(job, { status: record.status, ...record.images[0] });
    } catch (error) {
      console.error('Failed to poll job status:', error);
    }
  }

  #canPay({ model, onOpenCreditsDialog }: AiVectorizationOrder): Promise<boolean> {
    return canPay(model.costCredits, {
      onTooLow: onOpenCreditsDialog,
      onUnknown: () => this.store.setState({ error: this.#texts.balanceUnavailable }),
    });
  }

  #follow(job: Job): void {
    const { jobId, predictionId } = job;
    this.store.setState({ job });
    const onUpdate = ({ status, imageId, imageUrl, lastError }: AiJobUpdate) =>
      this.#settle(job, { status, id: imageId, url: imageUrl, lastError });
    this.#jobs.registerPrediction({ predictionId, jobId, source: 'edit', onUpdate });
  }

  /** Both the socket and a poll may tell of the end. */
  #settle(job: Job, { status, id, url, lastError }: JobOutcome): void {
    if (this.store.getState().job !== job) return;
    const end = (outcome: Partial<AiVectorizationState>) => {
      this.#jobs.unregisterPrediction(job.predictionId);
      this.store.setState({ ...outcome, isProcessing: false, job: null });
      void useCreditsStore.getState().fetchBalance();
    };
    if (status === 'failed') end({ error: lastError || this.#texts.failed });
    else if (status === 'censored') end({ error: this.#texts.censored });
    else if (status === 'completed' && url) {
      end({ resultUrl: url });
      dispatchAiResultsUpdated();
      if (!id) return;
      const { displayName, account } = job;
      const name = displayName ? `${displayName} vectorized` : 'Vectorized image';
      void keepResult(
        { id, url, fileName: `vectorized-${id}.svg`, displayName: name, what: 'vectorized image' },
        account,
      );
    }
  }

  #describe(error: unknown): string {
    if (!(error instanceof AiQueueRefusal) || error.maxConcurrentJobs !== null) {
      return describeQueueError(error, this.#texts) || this.#texts.failed;
    }
    const { error: reason } = error.data;
    return typeof reason === 'string' && reason ? reason : 'Failed to queue AI vectorization';
  }
}

async function uploadIcon(
  { sourceImageUrl, processingOptions }: AiVectorizationOrder,
  { expectedNamespace }: AccountScope,
): Promise<string> {
  const source = await loadImageAsDataUrl(sourceImageUrl);
  const icon = await generateIconPNG(source, SIZE, processingOptions, 1, 'png', false);
  const response = await sendTemporaryFile(icon, 'source.png', expectedNamespace);
  const answer: unknown = response.ok ? await response.json() : null;
  if (!isRecord(answer) || typeof answer.r2Key !== 'string')
    throw new Error('Failed to upload image for AI processing');
  return answer.r2Key;
}

interface JobOutcome {
  readonly status: unknown;
  readonly id?: string | null;
  readonly url?: string | null;
  readonly lastError?: string | null;
}

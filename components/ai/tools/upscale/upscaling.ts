import { createStore } from 'zustand';
import { type AccountScope, captureAccount } from '@/client/account/account-scope';
import type { AIWebSocketValue } from '@/client/ai/AIWebSocketProvider';
import { keepResult } from '@/client/ai/keep-result';
import { parsePredictions, requestPredictions } from '@/client/ai/prediction-records';
import { AiQueueRefusal, describeQueueError, type QueueErrorTexts } from '@/client/ai/queue-job';
import { dispatchAiResultsUpdated } from '@/client/ai/result-events';
import { dispatchMaterialsUpdated } from '@/client/materials/material-events';
import type { AiUpscaleModel } from '@/lib/ai/model-types';
import { costMultiplierToCreditUnits } from '@/lib/billing/credit-units';
import { useCreditsStore } from '@/stores/credits';
import { canPay } from '../can-pay';
import type { UpscaleDialogProps } from '../dialog-props';
import {
  findUpscale,
  loadUpscaleHistory,
  queueUpscale,
  type UpscaleChoice,
  type UpscaleHistoryEntry,
} from './upscale-service';

export interface UpscalingTexts extends QueueErrorTexts {
  readonly failed: string;
  readonly balanceUnavailable: string;
}

/** The dialog's own, as it was when the work began. */
export type UpscaleOrder = Omit<UpscaleDialogProps, 'open' | 'onOpenChange'>;

interface Job extends UpscaleChoice {
  readonly predictionId: string;
  readonly order: UpscaleOrder;
}

interface UpscalingState {
  readonly isUpscaling: boolean;
  /** The one that is followed. */
  readonly job: Job | null;
  /** Newest first. */
  readonly history: readonly UpscaleHistoryEntry[];
  /** What was made since the dialog opened. */
  readonly newIds: readonly string[];
  readonly error: string | null;
}

interface Outcome {
  readonly status: string;
  readonly imageId?: string | null;
  readonly imageUrl?: string | null;
  readonly lastError?: string | null;
}

/**
 * Has one image enlarged by the service. It needs no dialog: what was paid is kept and reported, even when the dialog was
 * closed meanwhile.
 */
export class Upscaling {
  readonly store = createStore<UpscalingState>(() => ({
    isUpscaling: false,
    job: null,
    history: [],
    newIds: [],
    error: null,
  }));
  readonly #account: AccountScope = captureAccount();
  readonly #jobs: Pick<AIWebSocketValue, 'registerPrediction' | 'unregisterPrediction'>;
  readonly #texts: UpscalingTexts;

  constructor(jobs: Pick<AIWebSocketValue, 'registerPrediction' | 'unregisterPrediction'>, texts: UpscalingTexts) {
    this.#jobs = jobs;
    this.#texts = texts;
  }

  async loadHistory(sourceImageId: string): Promise<void> {
    try {
      const loaded = await loadUpscaleHistory(sourceImageId, this.#account.expectedNamespace);
      this.store.setState(({ history }) => ({
        history: [...history, ...loaded.filter((entry) => !findUpscale(history, entry))],
      }));
    } catch (error) {
      console.error('[UpscaleDialog] Failed to fetch existing upscales:', error);
    }
  }

  readonly clearError = (): void => this.store.setState({ error: null });

  async submitUpscale(order: UpscaleOrder, model: AiUpscaleModel, scaleFactor: string | null): Promise<void> {
    if (this.store.getState().isUpscaling) return;
    this.store.setState({ isUpscaling: true, error: null });
    const choice = { model: model.id, scaleFactor };
    try {
      if (!(await this.#canPay(order, model))) return this.store.setState({ isUpscaling: false });
      const queued = await queueUpscale(order, choice, this.#account.expectedNamespace);
      if (queued.existing) this.#add(queued.existing);
      else this.#follow({ ...choice, predictionId: queued.predictionId, order }, queued.jobId);
    } catch (error) {
      const isBroke = error instanceof AiQueueRefusal && error.isBalanceTooLow;
      if (isBroke) order.onOpenCreditsDialog();
      this.store.setState({ isUpscaling: false, error: isBroke ? null : this.#describe(error) });
    }
  }

  /** For times without a socket. */
  async pollUpscalePrediction(): Promise<void> {
    const { job } = this.store.getState();
    if (!job) return;
    try {
      const { expectedNamespace } = this.#account;
      const response = await requestPredictions([job.predictionId], expectedNamespace);
      const [record] = response.ok ? parsePredictions(await response.json()) : [];
      if (!record) return;
      const { status, image, lastError } = record;
      if (status !== 'completed' || image) {
        return this.#settle(job, { status, imageId: image?.id, imageUrl: image?.url, lastError });
      }
      const made = findUpscale(await loadUpscaleHistory(job.order.sourceImageId, expectedNamespace), job);
      if (made) this.#settle(job, { status, imageId: made.resultImageId, imageUrl: made.resultImageUrl });
    } catch (error) {
      console.error('[UpscaleDialog] Polling error:', error);
    }
  }

  #canPay({ onOpenCreditsDialog }: UpscaleOrder, { costMultiplier }: AiUpscaleModel): Promise<boolean> {
    return canPay(costMultiplierToCreditUnits(costMultiplier), {
      onTooLow: onOpenCreditsDialog,
      onUnknown: () => this.store.setState({ error: this.#texts.balanceUnavailable }),
    });
  }

  #follow(job: Job, jobId: string): void {
    this.store.setState({ job });
    this.#jobs.registerPrediction({
      predictionId: job.predictionId,
      jobId,
      source: 'upscale',
      onUpdate: (update) => this.#settle(job, update),
    });
  }

  /** Both the socket and a poll may tell of the end. */
  #settle(job: Job, { status, imageId, imageUrl, lastError }: Outcome): void {
    const hasFailed = status === 'failed' || status === 'censored';
    const isDone = status === 'completed' && Boolean(imageUrl);
    if (this.store.getState().job !== job || !(hasFailed || isDone)) return;
    this.#jobs.unregisterPrediction(job.predictionId);
    this.store.setState({ job: null });
    if (!this.#account.isCurrent()) return;
    void useCreditsStore.getState().fetchBalance();
    if (imageUrl && isDone) this.#finish(job, imageId ?? '', imageUrl);
    else this.store.setState({ isUpscaling: false, error: lastError || this.#texts.failed });
  }

  #finish({ predictionId: historyId, model, scaleFactor, order }: Job, id: string, url: string): void {
    this.#add({ historyId, model, scaleFactor, resultImageId: id, resultImageUrl: url });
    this.store.setState(({ newIds }) => ({ newIds: [...newIds, historyId] }));
    if (id) {
      order.onUpscaleComplete(url, id);
      const displayName = order.displayName ? `${order.displayName} upscaled` : 'Upscaled image';
      void keepResult({ id, url, fileName: `upscaled-${id}.png`, displayName, what: 'upscaled image' }, this.#account);
    }
    dispatchAiResultsUpdated();
    dispatchMaterialsUpdated();
  }

  #add(entry: UpscaleHistoryEntry): void {
    this.store.setState(({ history }) => ({ isUpscaling: false, history: [entry, ...history] }));
  }

  #describe(error: unknown): string {
    const isUnexplained = error instanceof AiQueueRefusal && !error.data.error && !error.data.message;
    if (isUnexplained && error.maxConcurrentJobs === null) return 'Failed to start upscaling';
    return describeQueueError(error, this.#texts) || 'Failed to start upscaling';
  }
}

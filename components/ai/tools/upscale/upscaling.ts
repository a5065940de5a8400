import { createStore } from 'zustand';
import { type AccountScope, captureAccount } from '@/client/account/account-scope';
import { type AiJobEnd, type JobRegistry, type RunningJob, takeOverAiJobs } from '@/client/ai/order-job';
import { describeToolError, isTooExpensive, LostResponseError, type ToolErrorTexts } from '@/client/ai/queue-job';
import { dispatchMaterialsUpdated } from '@/client/materials/material-events';
import { findOtherImageIds } from '@/client/page/image-names';
import type { AiUpscaleModel } from '@/lib/ai/model-types';
import { costMultiplierToCreditUnits } from '@/lib/billing/credit-units';
import { textOrNull } from '@/lib/utils/records';
import type { UpscaleDialogProps } from '../dialog-props';
import { orderForImage } from '../order-for-image';
import { waitForLocalCopy } from '../wait-for-local-copy';
import {
  findUpscale,
  loadUpscaleHistory,
  parseEntry,
  type UpscaleChoice,
  type UpscaleHistoryEntry,
} from './upscale-service';

const PATH = '/api/ai/upscale-queue';
const NO_REASON = 'Failed to start upscaling';

export interface UpscalingTexts extends ToolErrorTexts {
  readonly failed: string;
}

/** The props of the dialog at the time of the order. */
export type UpscaleOrder = Omit<UpscaleDialogProps, 'open' | 'onOpenChange'>;

interface UpscalingState {
  readonly isUpscaling: boolean;
  /** Newest first. */
  readonly history: readonly UpscaleHistoryEntry[];
  /** The history ids of results that were created since the dialog opened. */
  readonly newIds: readonly string[];
  readonly error: string | null;
}

/**
 * Lets the service enlarge one image. Works without the dialog, so that paid results are stored and reported even when
 * the dialog was closed in the meantime.
 */
export class Upscaling {
  readonly store = createStore<UpscalingState>(() => ({
    isUpscaling: false,
    history: [],
    newIds: [],
    error: null,
  }));
  readonly #account: AccountScope = captureAccount();
  readonly #jobs: JobRegistry;
  readonly #texts: UpscalingTexts;
  /** Jobs that were ordered earlier and are still running. */
  #running: Promise<readonly RunningJob[]> = Promise.resolve([]);

  constructor(jobs: JobRegistry, texts: UpscalingTexts) {
    this.#jobs = jobs;
    this.#texts = texts;
  }

  /** Takes over the running jobs, and resolves to the choice of the newest one, which the user is waiting for. */
  async takeOver(order: UpscaleOrder): Promise<UpscaleChoice | null> {
    this.#running = takeOverAiJobs(this.#jobs, {
      path: PATH,
      source: order.sourceImageId,
      account: this.#account,
      onEnd: (end) => void this.#settle(order, end),
      onWait: (isUpscaling) => this.store.setState({ isUpscaling }),
    });
    const [running] = await this.#running;
    if (running) this.store.setState({ isUpscaling: true });
    return running ? toChoice(running) : null;
  }

  async loadHistory(sourceImageId: string): Promise<void> {
    try {
      const { expectedNamespace } = this.#account;
      const ids = [sourceImageId, ...(await findOtherImageIds(expectedNamespace, sourceImageId))];
      const loaded = (await Promise.all(ids.map((id) => loadUpscaleHistory(id, expectedNamespace)))).flat();
      this.store.setState(({ history, error }) => {
        const added = loaded.filter((entry) => !findUpscale(history, entry));
        // A new entry may belong to an order that seemed to have failed.
        return { history: [...history, ...added], error: added.length > 0 ? null : error };
      });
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
      const { job, data } = await orderForImage(this.#jobs, {
        path: PATH,
        account: this.#account,
        image: order,
        uploadName: 'upscale-source',
        choice,
        fields: choice,
        price: costMultiplierToCreditUnits(model.costMultiplier),
        running: this.#running,
        result: {
          displayName: order.displayName ? `${order.displayName} upscaled` : 'Upscaled image',
          kind: 'upscaled',
        },
        onEnd: (end) => void this.#settle(order, end),
      });
      // The service never charges twice for the same enlargement, but returns the earlier result.
      const existing = job ? null : parseEntry(data.existingUpscale);
      if (existing) this.#add({ ...existing, ...choice });
      else if (!job) throw new Error('Invalid response from server');
    } catch (error) {
      const isBalanceTooLow = isTooExpensive(error);
      if (isBalanceTooLow) order.onOpenCreditsDialog();
      this.store.setState({ isUpscaling: false, error: isBalanceTooLow ? null : this.#describe(error) });
    }
  }

  async #settle(
    order: UpscaleOrder,
    { job, status, imageId, imageUrl, lastError, localCopy }: AiJobEnd,
  ): Promise<void> {
    if (status !== 'completed' || !imageUrl) {
      return this.store.setState({ isUpscaling: false, error: lastError || this.#texts.failed });
    }
    const { predictionId: historyId } = job;
    // The editor shows the copy on this device if it is stored in time.
    await waitForLocalCopy(localCopy);
    this.#add({ historyId, ...toChoice(job), resultImageId: imageId ?? '', resultImageUrl: imageUrl });
    this.store.setState(({ newIds }) => ({ newIds: [...newIds, historyId] }));
    if (imageId && this.#account.isCurrent()) order.onUpscaleComplete(imageUrl, imageId);
    dispatchMaterialsUpdated();
  }

  #add(entry: UpscaleHistoryEntry): void {
    this.store.setState(({ history }) => ({
      isUpscaling: false,
      history: [entry, ...history.filter((old) => old.historyId !== entry.historyId)],
    }));
  }

  #describe(error: unknown): string {
    // The service has responded, but without a job.
    if (error instanceof LostResponseError && error.status === 200) return 'Invalid response from server';
    return describeToolError(error, this.#texts, NO_REASON);
  }
}

/** Returns the model and factor that the job was ordered with. */
const toChoice = ({ choice: { model, scaleFactor } }: RunningJob): UpscaleChoice => ({
  model: String(model),
  scaleFactor: textOrNull(scaleFactor),
});

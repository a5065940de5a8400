// AI jobs. A job has one prediction for each image, and each prediction ends independently.
import { createUniqueId } from '@/lib/utils/random-token';
import { nextTimestamp } from './clock';
import type { GenerationMeta } from './generation-meta';
import type { Payment, Wallet } from './wallet';

/**
 * Runs image jobs on timers and settles their predictions one by one. Starting a job charges the
 * wallet, registers the job and sets two timers for each prediction: one moves it to 'processing',
 * the other ends it. Ending draws and stores the image, or records an error, and then tells the
 * listeners. Cancelling takes the same path as a planned end, so the guards in `end` decide which
 * of the two settles a prediction. A job has no status of its own; it is computed from its
 * predictions and the cancel flag.
 */
export type JobType = 'generation' | 'edit' | 'vectorize' | 'segment' | 'upscale';
export type PredictionEnd = 'completed' | 'failed' | 'censored';
export type PredictionStatus = 'pending' | 'processing' | PredictionEnd;

/** The result of a prediction: an image, or only the id of a set of layers. */
export interface JobResult {
  readonly imageId: string;
  readonly image?: { readonly id: string; readonly url: string };
}

export interface Prediction {
  readonly id: string;
  readonly job: Job;
  /** Its index among the job's predictions. */
  readonly gridPosition: number;
  readonly createdAt: number;
  status: PredictionStatus;
  result: JobResult | null;
  lastError: string | null;
}

/** The part of an account that jobs use. */
export interface JobOwner {
  readonly wallet: Wallet;
}

/**
 * Kept on the job for its whole life: `prompt` decides the planned end, `price` and `count` give
 * the refund, and `account` decides who can look the job up.
 */
export interface JobOrder {
  readonly account: JobOwner;
  readonly type: JobType;
  readonly prompt: string;
  readonly model: string;
  readonly count: number;
  /** The total for the whole job. */
  readonly price: number;
  readonly description: string;
  readonly generationMeta?: GenerationMeta;
  /** Draws the image of one prediction. Resolves to a function that stores the image. */
  readonly work: (index: number, job: Job) => Promise<() => JobResult>;
}

/** The place in a conversation at which the agent's page shows the results. */
export interface AgentPlacement {
  readonly conversationId: string;
  readonly toolCallId: string;
  readonly materialGroupId?: string;
  readonly iterationIndex: number;
}

/**
 * `isRefunded` is true as soon as one prediction has been refunded, even if others completed.
 */
export interface Job {
  readonly id: string;
  readonly order: JobOrder;
  readonly predictions: readonly Prediction[];
  readonly payment: Payment;
  readonly createdAt: number;
  isCancelled: boolean;
  isRefunded: boolean;
  isDismissed: boolean;
  placement: AgentPlacement | null;
}

export type JobStatus = PredictionStatus | 'cancelled';

export const isRunning = ({ status }: Prediction): boolean => status === 'pending' || status === 'processing';

/**
 * The order of the checks matters. One completed and one pending prediction give 'processing'.
 * Once nothing runs, a cancelled job is 'cancelled' even if some images were completed. Otherwise
 * a single completed image is enough for 'completed', and 'censored' needs every prediction to be
 * censored; a mix with failures is 'failed'.
 */
export function getJobStatus({ isCancelled, predictions }: Job): JobStatus {
  if (predictions.every(({ status }) => status === 'pending')) return 'pending';
  if (predictions.some(isRunning)) return 'processing';
  if (isCancelled) return 'cancelled';
  if (predictions.some(({ status }) => status === 'completed')) return 'completed';
  return predictions.every(({ status }) => status === 'censored') ? 'censored' : 'failed';
}

const SLOW_JOB_MS = 30_000;
const ERRORS = {
  failed: 'The image could not be generated. Please try again.',
  censored: 'The request was declined by the content policy.',
};

export class Jobs {
  private readonly jobs = new Map<string, Job>();
  private readonly predictions = new Map<string, Prediction>();
  private readonly timers = new Set<NodeJS.Timeout>();
  private readonly listeners = new Set<(prediction: Prediction) => void>();
  /**
   * Predictions whose `end` is under way. Their status still counts as running while the image is
   * drawn, so the status alone couldn't stop a second `end`.
   */
  private readonly ending = new Set<Prediction>();
  /** Predictions that are due to end once jobs are no longer held. */
  private readonly held = new Set<Prediction>();
  private isHolding = false;

  constructor(private readonly jobMs: number) {}

  /** Charges the price and starts the job. Callers must have checked the balance. */
  start(order: JobOrder): Job {
    // Filled after the job is built, because job and predictions refer to each other. The job
    // holds this same array, so it sees the entries pushed later.
    const predictions: Prediction[] = [];
    const job: Job = {
      id: `job_${createUniqueId()}`,
      order,
      predictions,
      payment: order.account.wallet.pay(order.price, order.description),
      createdAt: nextTimestamp(),
      isCancelled: false,
      isRefunded: false,
      isDismissed: false,
      placement: null,
    };
    for (let index = 0; index < order.count; index++) {
      const id = `pred_${createUniqueId()}`;
      predictions.push({
        id,
        job,
        gridPosition: index,
        createdAt: nextTimestamp(),
        status: 'pending',
        result: null,
        lastError: null,
      });
    }
    this.jobs.set(job.id, job);
    // Timers start only once the job is registered and its list of predictions is complete.
    for (const prediction of predictions) {
      this.predictions.set(prediction.id, prediction);
      this.run(prediction);
    }
    return job;
  }

  /**
   * Another account's job looks the same as an unknown id. Accounts are compared by identity, so
   * callers must pass the same object that placed the order.
   */
  job(account: JobOwner, id: string): Job | undefined {
    const job = this.jobs.get(id);
    return job?.order.account === account ? job : undefined;
  }

  prediction(account: JobOwner, id: string): Prediction | undefined {
    const prediction = this.predictions.get(id);
    return prediction?.job.order.account === account ? prediction : undefined;
  }

  /** Oldest first. */
  jobsOf(account: JobOwner): Job[] {
    return [...this.jobs.values()].filter(({ order }) => order.account === account);
  }

  runningOf(account: JobOwner): Prediction[] {
    return this.jobsOf(account).flatMap(({ predictions }) => predictions.filter(isRunning));
  }

  onChange(listener: (prediction: Prediction) => void): void {
    this.listeners.add(listener);
  }

  hold(isHolding: boolean): void {
    this.isHolding = isHolding;
    // Turning the hold on only affects timers that fire later. Turning it off ends the predictions
    // collected meanwhile; those cancelled in the meantime are skipped by the guard in `end`.
    if (isHolding) return;
    for (const prediction of this.held) void this.end(prediction, getPlannedEnd(prediction));
    this.held.clear();
  }

  /**
   * Settles a prediction once; further calls return without effect. Result, error and refund are
   * in place before `change` runs, so listeners see the final state. For 'failed' and 'censored'
   * nothing is awaited, so the prediction is settled before the call returns.
   */
  async end(prediction: Prediction, status: PredictionEnd, lastError?: string): Promise<void> {
    if (!isRunning(prediction) || this.ending.has(prediction)) return;
    this.ending.add(prediction);
    const { job } = prediction;
    let end = status;
    if (status === 'completed') {
      try {
        const store = await job.order.work(prediction.gridPosition, job);
        // The job may have been cancelled while the image was being drawn. Storing is a separate
        // step after this check, so a cancelled job leaves no image behind.
        if (job.isCancelled) end = 'failed';
        else prediction.result = store();
      } catch (error) {
        console.error('Failed to draw an image:', error);
        end = 'failed';
      }
    }
    if (end !== 'completed') prediction.lastError = lastError ?? ERRORS[end];
    // Failures are refunded, censored predictions aren't.
    if (end === 'failed') this.refund(job);
    this.ending.delete(prediction);
    this.change(prediction, end);
  }

  async cancel(job: Job, lastError = 'The generation was cancelled.'): Promise<void> {
    // Set before the predictions are ended, because an `end` that is still drawing reads the flag
    // afterwards and then fails by itself. The call made here for such a prediction returns at
    // once, so this promise doesn't wait for it.
    job.isCancelled = true;
    await Promise.all(job.predictions.map((prediction) => this.end(prediction, 'failed', lastError)));
  }

  /**
   * Drawing that has already begun continues, but its end reaches no listener.
   */
  stop(): void {
    for (const timer of this.timers) clearTimeout(timer);
    this.timers.clear();
    this.listeners.clear();
  }

  private run(prediction: Prediction): void {
    const duration = /#slow\b/.test(prediction.job.order.prompt) ? SLOW_JOB_MS : this.jobMs;
    // A quarter of the duration, at most half a second: a job of 400 ms is 'processing' after 100
    // ms, a slow one of 30 s after 500 ms. The status check keeps a prediction that was cancelled
    // earlier from running again.
    this.after(Math.min(duration / 4, 500), () => {
      if (prediction.status === 'pending') this.change(prediction, 'processing');
    });
    this.after(duration, () => {
      if (this.isHolding) this.held.add(prediction);
      else void this.end(prediction, getPlannedEnd(prediction));
    });
  }

  private refund(job: Job): void {
    job.isRefunded = true;
    // One prediction's share of the price. For a price of 12 and four images, each failure returns
    // 3.
    job.order.account.wallet.refund(job.payment, Math.round(job.order.price / job.order.count));
  }

  private change(prediction: Prediction, status: PredictionStatus): void {
    prediction.status = status;
    for (const listener of this.listeners) listener(prediction);
  }

  /**
   * Each timer removes itself when it fires, so `timers` holds only those that `stop` still has to
   * clear.
   */
  private after(ms: number, action: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      action();
    }, ms);
    this.timers.add(timer);
  }
}

/** "#fail" or "#block" in a prompt makes the job fail, for tests and for manual use. */
function getPlannedEnd({ job }: Prediction): PredictionEnd {
  // The `\b` requires the word to end there, so '#failure' has no effect. '#fail' wins if both
  // marks are present.
  if (/#fail\b/.test(job.order.prompt)) return 'failed';
  return /#block\b/.test(job.order.prompt) ? 'censored' : 'completed';
}

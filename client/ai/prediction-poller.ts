// Polls the service for the state of predictions while its socket is unavailable.
import { describeError } from '@/lib/utils/describe-error';
import { type AccountScope, captureAccount } from '../account/account-scope';
import { type AiPredictionRecord, parsePredictions, requestPredictions } from './prediction-records';

const QUICK_POLL_MS = 5000;
const SLOW_POLL_MS = 10_000;
/** Jobs that have been pending for longer are polled less often. */
const QUICK_POLL_DURATION_MS = 5 * 60_000;

export interface PredictionPollerOptions {
  /** Called at each poll. */
  readonly getPredictionIds: () => readonly string[];
  readonly onRecord: (record: AiPredictionRecord) => void;
  /** Called for a prediction that the service doesn't list. */
  readonly onUnknown: (predictionId: string) => void;
}

export class PredictionPoller {
  readonly #options: PredictionPollerOptions;
  /** Set while a poll is in flight, so that polls never overlap. */
  #current: AccountScope | null = null;
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(options: PredictionPollerOptions) {
    this.#options = options;
  }

  /** Polls at once, then regularly. Call this again when the predictions change. */
  start(oldestStartTime: number): void {
    clearInterval(this.#timer);
    const isQuick = Date.now() - oldestStartTime < QUICK_POLL_DURATION_MS;
    this.#timer = setInterval(() => this.#poll(), isQuick ? QUICK_POLL_MS : SLOW_POLL_MS);
    this.#poll();
  }

  stop(): void {
    clearInterval(this.#timer);
    this.#current = null; // the next `start` mustn't wait for a response that may never arrive
  }

  async #poll(): Promise<void> {
    const predictionIds = this.#options.getPredictionIds();
    if (this.#current || predictionIds.length === 0) return;
    const account = captureAccount();
    this.#current = account;
    try {
      const response = await requestPredictions(predictionIds, account.expectedNamespace);
      if (!response.ok) {
        console.error('Failed to poll predictions:', await response.text());
        return;
      }
      const records = parsePredictions(await response.json());
      if (!account.isCurrent()) return;
      for (const record of records) this.#options.onRecord(record);
      for (const id of predictionIds) {
        if (!records.some(({ predictionId }) => predictionId === id)) this.#options.onUnknown(id);
      }
    } catch (error) {
      console.error('Polling error:', describeError(error));
    } finally {
      if (this.#current === account) this.#current = null;
    }
  }
}

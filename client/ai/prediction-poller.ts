// Asks the service how predictions are doing while its socket is away.
import { describeError } from '@/lib/utils/describe-error';
import { type AccountScope, captureAccount } from '../account/account-scope';
import { type AiPredictionRecord, parsePredictions, requestPredictions } from './prediction-records';

const QUICK_POLL_MS = 5000;
const SLOW_POLL_MS = 10_000;
/** Who has waited that long isn't in a hurry. */
const QUICK_POLL_LIMIT_MS = 5 * 60_000;

export interface PredictionPollerOptions {
  /** Asked at each poll. */
  readonly getPredictionIds: () => readonly string[];
  readonly onRecord: (record: AiPredictionRecord) => void;
  /** The service doesn't know it. */
  readonly onUnknown: (predictionId: string) => void;
}

export class PredictionPoller {
  readonly #options: PredictionPollerOptions;
  /** Polls never overlap. */
  #current: AccountScope | null = null;
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(options: PredictionPollerOptions) {
    this.#options = options;
  }

  /** Polls at once, then regularly. To be called again when the predictions change. */
  start(oldestStartTime: number): void {
    clearInterval(this.#timer);
    const isQuick = Date.now() - oldestStartTime < QUICK_POLL_LIMIT_MS;
    this.#timer = setInterval(() => this.#poll(), isQuick ? QUICK_POLL_MS : SLOW_POLL_MS);
    this.#poll();
  }

  stop(): void {
    clearInterval(this.#timer);
    this.#current = null; // the next start doesn't wait for an answer that may never come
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

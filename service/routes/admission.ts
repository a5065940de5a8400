// What every paid AI request has to pass, in this order, before it may start.
import type { Fields } from '../server/fields';
import { Refusal } from '../server/refusal';
import type { Account } from '../state/accounts';
import type { ServiceState } from '../state/service-state';

const RUNNING_LIMIT = 20;

export function admit(state: ServiceState, account: Account, sent: Fields, price: number, count: number): void {
  const limit = sent.optionalNumber('maxCredits');
  if (limit !== undefined && price > limit) {
    throw new Refusal(409, 'The price has changed. Please check it and try again.', {
      code: 'price_changed',
      requiredCredits: price,
    });
  }
  if (state.jobs.runningOf(account).length + count > RUNNING_LIMIT) {
    throw new Refusal(429, 'Too many pictures are being made. Please wait for some of them.', {
      maxConcurrentPredictions: RUNNING_LIMIT,
    });
  }
  const { balance } = account.wallet;
  if (balance < price) {
    throw new Refusal(402, 'You do not have enough credits.', {
      error: 'Insufficient credits',
      required: price / 100,
      current: balance / 100,
    });
  }
}

/** Whole hundredths and decimal credits, as each caller reads them. */
export const describeCharge = ({ wallet }: Account, price: number) => ({
  creditsRemaining: wallet.balance,
  creditsReserved: price / 100,
});

// Shared by all orders of paid AI jobs: a repeated order gets the first response, and a new one must pass the checks.
import { readFields, type SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { Refusal } from '../server/refusal';
import { paid, type Route } from '../server/routes';
import type { Account, OrderResponse } from '../state/accounts';
import { getJobStatus } from '../state/jobs';
import type { ServiceState } from '../state/service-state';

type TakeOrder = (call: SignedInCall, fields: Fields) => OrderResponse;

/** The route of a queue. An order that repeats a known `requestId` starts nothing and costs nothing. */
export const queue = (path: string, takeOrder: TakeOrder): Route =>
  paid(path, (call) => {
    const { state, account } = call;
    const fields = readFields(call);
    const requestId = fields.optionalText('requestId');
    const firstResponse = requestId === undefined ? undefined : account.orderResponses.get(requestId);
    if (firstResponse) {
      const job = firstResponse.jobId === undefined ? undefined : state.jobs.job(account, firstResponse.jobId);
      return { ...firstResponse, ...(job && getJobStatus(job) === 'completed' && { completed: true }) };
    }
    const response = takeOrder(call, fields); // throws when the order is refused, so that a repetition is checked again
    if (requestId !== undefined) account.orderResponses.set(requestId, response);
    return response;
  });

const RUNNING_LIMIT = 20;

/** Throws unless the order may start. Checks price limit, running predictions and balance, in this sequence. */
export function checkOrder(state: ServiceState, account: Account, fields: Fields, price: number, count: number): void {
  const limit = fields.optionalNumber('maxCredits');
  if (limit !== undefined && price > limit) {
    throw new Refusal(409, 'The price has changed. Please check it and try again.', {
      code: 'price_changed',
      requiredCredits: price,
    });
  }
  if (state.jobs.runningOf(account).length + count > RUNNING_LIMIT) {
    throw new Refusal(429, 'Too many images are being generated. Please wait until some of them are finished.', {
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

/** The balance in hundredths of a credit, but the charge in credits, as clients expect them. */
export const describeCharge = ({ wallet }: Account, price: number) => ({
  creditsRemaining: wallet.balance,
  creditsReserved: price / 100,
});

import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { costMultiplierToCreditUnits } from '@/lib/billing/credit-units';
import { askTwice } from '@/lib/operations/paid-orders';
import { readRefusalSentence } from '@/lib/utils/refusal';
import { useCreditsStore } from '@/stores/credits';
import { getSessionUserId } from '@/stores/session';
import { AiAnswerLost, getOrderLimit } from '../ai/queue-job';

export interface SheetOrder {
  /** By it the service knows an order that comes again. It is kept until an answer has come. */
  readonly requestId: string;
  readonly [field: string]: unknown;
}

export type QueueAnswer = Readonly<Record<string, unknown>>;

/** The service has the order, or has refused it. */
export interface QueueReply {
  readonly response: Pick<Response, 'ok' | 'status'>;
  readonly answer: QueueAnswer;
}

/** Orders a sheet of an icon set. Fails when nobody knows whether the service has the order. */
export async function orderSheet(order: SheetOrder, userId: string | null, signal: AbortSignal): Promise<QueueReply> {
  const body = JSON.stringify(order);
  const answerLimitMs = getOrderLimit(body.length);
  const options = { method: 'POST', body, signal, expectedNamespace: toUserNamespace(userId), answerLimitMs };
  let status = 0;
  const send = async () => {
    const response = await fetchJsonWithChecksum('/api/ai/queue', options);
    status = response.status;
    return { status, data: await response.json().catch(() => undefined) };
  };
  const outcome = await askTwice(send, order.requestId, signal);
  signal.throwIfAborted();
  const { data: answer } = outcome;
  if (outcome.kind === 'lost' && status < 300 && Object.keys(answer).length > 0)
    throw new Error('Missing generation job');
  if (outcome.kind === 'lost') {
    if (getSessionUserId() === userId) void useCreditsStore.getState().fetchBalance(); // it may be paid
    throw new AiAnswerLost(readRefusalSentence(answer), outcome);
  }
  if (getSessionUserId() === userId) showBalance(status, answer);
  return { response: { ok: outcome.kind === 'taken', status }, answer };
}

/** What the service says of the balance counts for the whole page, whoever has ordered. */
function showBalance(status: number, { creditsRemaining, current }: QueueAnswer): void {
  const credits = useCreditsStore.getState();
  if (typeof creditsRemaining === 'number') credits.setBalance(creditsRemaining);
  else if (status === 402 && typeof current === 'number') credits.setBalance(costMultiplierToCreditUnits(current));
  else if (status === 402) void credits.fetchBalance();
}

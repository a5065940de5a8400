import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import type { GenerationMeta } from '@/desktop/shared/materials';
import { toUserNamespace } from '@/desktop/shared/status';
import { costMultiplierToCreditUnits } from '@/lib/billing/credit-units';
import { type IconSetSpec, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { getJobEnd } from '@/lib/operations/job-states';
import { askTwice } from '@/lib/operations/paid-orders';
import { toDataKey } from '@/lib/utils/data-key';
import { hashText } from '@/lib/utils/hash-text';
import { filledText, isFilledText, toText } from '@/lib/utils/records';
import { readRefusalSentence } from '@/lib/utils/refusal';
import { useCreditsStore } from '@/stores/credits';
import { getSessionUserId } from '@/stores/session';
import { type AiPredictionRecord, parsePredictions, requestPredictions } from '../ai/prediction-records';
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

/** In `code`: the id belongs to an order for other icons, so nothing was ordered. */
export const ID_TAKEN = 'request_id_taken';
const ID_TAKEN_MESSAGE =
  'Request ID already used for other icons: nothing was ordered. Use a new one for each set, version and icon.';

/** A model that fails at once would be asked for ever. */
const MOST_REPEATS = 5;

/** Of a longer text, the service may keep the beginning only. */
const LEAST_CUT_TEXT = 200;

/**
 * Orders a sheet of an icon set. Fails when nobody knows whether the service has the order. For an id that it knows, the
 * service names the first job, whatever is ordered and however that job has ended; agents choose ids themselves.
 */
export async function orderSheet(
  order: SheetOrder,
  userId: string | null,
  signal: AbortSignal,
  repeats = MOST_REPEATS,
): Promise<QueueReply> {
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
  const job = outcome.kind === 'taken' ? await readJob(answer, userId) : undefined;
  signal.throwIfAborted();
  const ordered = job?.generationMeta;
  // The icons would never be made, and further sheets would end up in the other set.
  if (ordered?.iconSet && !isSameWish(ordered, order)) {
    return { response: { ok: false, status: 409 }, answer: { code: ID_TAKEN, error: ID_TAKEN_MESSAGE } };
  }
  // It has given its credits back.
  if (job && getJobEnd(job.status) === 'failed' && repeats > 0) {
    return orderSheet({ ...order, requestId: await hashText(job.jobId) }, userId, signal, repeats - 1);
  }
  return { response: { ok: outcome.kind === 'taken', status }, answer };
}

/** Nothing when it can't be had: the order itself was taken. */
async function readJob({ predictionIds }: QueueAnswer, userId: string | null): Promise<AiPredictionRecord | undefined> {
  const ids = Array.isArray(predictionIds) ? predictionIds.filter(isFilledText) : [];
  if (ids.length === 0) return undefined;
  try {
    const response = await requestPredictions(ids, toUserNamespace(userId));
    return parsePredictions(await response.json()).find(({ predictionId }) => ids.includes(predictionId));
  } catch {
    return undefined;
  }
}

/** The service may say an order in other words. One that is taken for another's by mistake is paid for nothing. */
function isSameWish({ iconSet, userDescription }: GenerationMeta, order: SheetOrder): boolean {
  const said = toPlainText(userDescription);
  const text = toPlainText(filledText(order.userDescription) ?? toText(order.prompt));
  const isSameText = !said || said === text || (said.length >= LEAST_CUT_TEXT && text.startsWith(said));
  const wanted = parseIconSetSpec(order.iconSet);
  return isSameText && toWishKey(iconSet) === toWishKey(wanted && { ...wanted, style: iconSet?.style && wanted.style });
}

const toPlainText = (text: string): string => text.normalize().replace(/\s+/g, ' ').trim();

/** Without what may change before an order is repeated: the set's name, and the sheet that gives the style. */
function toWishKey(spec: IconSetSpec | undefined): string {
  const { icons, style, batch, replacement, revision, outputFormat = 'png', animation } = spec ?? {};
  return toDataKey([icons, style, batch, replacement, revision?.sourceId, outputFormat, animation]).normalize();
}

/** What the service says of the balance counts for the whole page, whoever has ordered. */
function showBalance(status: number, { creditsRemaining, current }: QueueAnswer): void {
  const credits = useCreditsStore.getState();
  if (typeof creditsRemaining === 'number') credits.setBalance(creditsRemaining);
  else if (status === 402 && typeof current === 'number') credits.setBalance(costMultiplierToCreditUnits(current));
  else if (status === 402) void credits.fetchBalance();
}

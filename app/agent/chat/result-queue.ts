// Holds tool results that can't be returned to the agent yet because the user still has to answer a card or a job is
// still running. All results of one response are returned together.
import type { AgentToolResult } from '@/lib/agent/records';

export interface PendingToolResultBatch {
  readonly conversationId: string;
  /** In order of arrival. */
  readonly toolResults: readonly AgentToolResult[];
  readonly pendingAsyncToolCallIds: ReadonlySet<string>;
  readonly pendingCardToolCallId: string | null;
  readonly interactionSource: 'automatic' | 'card_response';
}

export type ResultQueue = readonly PendingToolResultBatch[];

export const createBatch = (
  conversationId: string,
  fields: Partial<PendingToolResultBatch> = {},
): PendingToolResultBatch => ({
  conversationId,
  toolResults: [],
  pendingAsyncToolCallIds: new Set(),
  pendingCardToolCallId: null,
  interactionSource: 'automatic',
  ...fields,
});

export const isWaiting = ({ pendingAsyncToolCallIds, pendingCardToolCallId }: PendingToolResultBatch): boolean =>
  pendingAsyncToolCallIds.size > 0 || pendingCardToolCallId !== null;

export const isReady = (batch: PendingToolResultBatch): boolean => !isWaiting(batch) && batch.toolResults.length > 0;

export const findReadyBatch = (queue: ResultQueue, conversationId: string): PendingToolResultBatch | undefined =>
  queue.find((batch) => batch.conversationId === conversationId && isReady(batch));

/** Returns null when no batch is waiting for the call. */
export function resolveAsyncCall(
  queue: ResultQueue,
  conversationId: string,
  result: AgentToolResult,
): ResultQueue | null {
  const waiting = queue.find(
    (batch) => batch.conversationId === conversationId && batch.pendingAsyncToolCallIds.has(result.toolCallId),
  );
  return waiting ? replaceBatch(queue, waiting, settleAsyncCall(waiting, result)) : null;
}

export const settleAsyncCall = (batch: PendingToolResultBatch, result: AgentToolResult): PendingToolResultBatch => ({
  ...batch,
  toolResults: [...batch.toolResults, result],
  pendingAsyncToolCallIds: without(batch.pendingAsyncToolCallIds, result.toolCallId),
});

export interface AnsweredCard {
  readonly queue: ResultQueue;
  /** The batch that holds the answer. It is new when no batch was waiting for the answer. */
  readonly batch: PendingToolResultBatch;
  /** The batch before the answer, for undoing it. Null when the batch is new. */
  readonly before: PendingToolResultBatch | null;
}

export function answerCard(queue: ResultQueue, conversationId: string, result: AgentToolResult): AnsweredCard {
  const before = queue.find(
    (batch) => batch.conversationId === conversationId && batch.pendingCardToolCallId === result.toolCallId,
  );
  const batch = createBatch(conversationId, {
    ...before,
    toolResults: [...(before?.toolResults ?? []), result],
    pendingCardToolCallId: null,
    interactionSource: 'card_response',
  });
  return before
    ? { queue: replaceBatch(queue, before, batch), batch, before }
    : { queue: [...queue, batch], batch, before: null };
}

/** Removes the batch when `replacement` is null. */
export const replaceBatch = (
  queue: ResultQueue,
  old: PendingToolResultBatch,
  replacement: PendingToolResultBatch | null,
): ResultQueue => queue.flatMap((batch) => (batch === old ? (replacement ?? []) : batch));

/** Removes everything that doesn't belong to these calls. */
export function keepCalls(queue: ResultQueue, callIds: ReadonlySet<string>): ResultQueue {
  return queue.flatMap((batch) => {
    const kept = {
      ...batch,
      toolResults: batch.toolResults.filter(({ toolCallId }) => callIds.has(toolCallId)),
      pendingAsyncToolCallIds: new Set([...batch.pendingAsyncToolCallIds].filter((id) => callIds.has(id))),
      pendingCardToolCallId: null,
    };
    return isReady(kept) || isWaiting(kept) ? kept : [];
  });
}

const without = (ids: ReadonlySet<string>, id: string): ReadonlySet<string> =>
  new Set([...ids].filter((entry) => entry !== id));

// Runs the tool calls of a response, and makes sure that the agent gets a result for each of them.
import type { AgentPreviewState } from '@/lib/agent/preview-state';
import type { AgentToolCall, AgentToolOutcome, AgentToolResult, AiToolExecution } from '@/lib/agent/records';
import { isRecord } from '@/lib/utils/records';
import { useAgentStore } from '@/stores/agent';
import { useCreditsStore } from '@/stores/credits';
import { toolArgumentParseError } from '../tools/normalize-tool-call';
import { isAsyncAiTool, isCardTool, toolFailure } from '../tools/tool-kinds';
import { type FollowedTool, JobFollower, type JobFollowerOptions } from './job-follower';
import { ensureMaterialIteration, placeGeneratedImage } from './material-groups';
import {
  createBatch,
  isWaiting,
  keepCalls,
  type PendingToolResultBatch,
  type ResultQueue,
  resolveAsyncCall,
  settleAsyncCall,
} from './result-queue';
import { readStartedTool, type StartedTool } from './started-tool';
import { isPaidCall, runAgentTool, type ToolRunnerOptions } from './tool-runner';

export const SECOND_CARD_ERROR = 'Only one interactive tool can be handled in a single response.';
export const STOPPED_ERROR = 'The user stopped this step.';
const UNCLEAR_IMAGE_ERROR =
  'It is unclear whether "current" means an image that is still being drawn. Wait for that image, and use an image id.';

export interface ToolDispatcherOptions extends ToolRunnerOptions, Omit<JobFollowerOptions, 'onToolEnd'> {
  /** Called when deferred results may be ready to send. */
  readonly onReady: () => void;
}

export class ToolDispatcher {
  queue: ResultQueue = [];
  readonly jobs: JobFollower;
  readonly options: ToolDispatcherOptions;
  /** Paid calls in progress, including those of a conversation that the user has left. */
  readonly #paidRuns = new Map<string, Promise<unknown>>();
  /** Results of tools that ended before their batch was queued. */
  readonly #earlyResults = new Map<string, AgentToolResult>();

  constructor(options: ToolDispatcherOptions) {
    this.options = options;
    this.jobs = new JobFollower({
      ...options,
      onToolEnd: (conversationId, result) => this.settle(conversationId, result),
    });
  }

  /**
   * Resolves to the results to send at once: none while a card or a job is pending. `turnSignal` is aborted when the user
   * stops the agent, `conversationSignal` when the conversation is left.
   */
  async dispatchToolCalls(
    calls: readonly AgentToolCall[],
    turnSignal: AbortSignal,
    conversationSignal: AbortSignal,
  ): Promise<readonly AgentToolResult[]> {
    const { currentConversationId, previewState, setPreviewState, setIsPreviewCollapsed } = useAgentStore.getState();
    const conversationId = currentConversationId ?? '';
    const { results, card, toRun } = sortCalls(calls);
    const pendingIds = new Set<string>();
    let state = previewState;
    const pendingTools: string[] = [];
    for (const call of toRun) {
      if (turnSignal.aborted) {
        // Without a result, the agent would be asked to retry a paid call when the conversation is reopened.
        results.push(toolFailure(call, STOPPED_ERROR));
        continue;
      }
      if (isImageUnclear(call, pendingTools)) {
        results.push(toolFailure(call, UNCLEAR_IMAGE_ERROR));
        continue;
      }
      if (isAsyncAiTool(call.name)) showProgress(call);
      const run = await this.#runTool(call, state, turnSignal, conversationSignal);
      if (!run || conversationSignal.aborted) continue;
      state = run.previewState;
      if (this.trackAsyncToolResult(call, run.outcome, conversationId)) {
        pendingIds.add(call.id);
        pendingTools.push(call.name);
      } else results.push({ toolCallId: call.id, result: run.outcome });
    }
    if (conversationSignal.aborted) return [];
    const batch = createBatch(conversationId, {
      toolResults: results,
      pendingAsyncToolCallIds: pendingIds,
      pendingCardToolCallId: card?.id ?? null,
    });
    if (turnSignal.aborted) {
      for (const kept of keepCalls([batch], getPaidCallIds(calls))) this.enqueue(kept);
      this.options.onReady(); // the user may have sent the next message in the meantime
      return [];
    }
    if (state !== previewState) {
      setPreviewState(state);
      setIsPreviewCollapsed(false);
    }
    if (card) useAgentStore.getState().setPendingCardToolCall(card);
    if (!isWaiting(batch)) return results;
    this.enqueue(batch);
    return [];
  }

  /** Resolves to null when the call was aborted. */
  async #runTool(
    call: AgentToolCall,
    state: AgentPreviewState,
    turnSignal: AbortSignal,
    conversationSignal: AbortSignal,
  ) {
    const isPaid = isPaidCall(call);
    const signal = isPaid ? conversationSignal : turnSignal;
    const run = runAgentTool(call, state, signal, this.options).catch((error) => {
      if (signal.aborted) return null;
      throw error;
    });
    if (!isPaid) return run;
    this.#paidRuns.set(call.id, run);
    return run.finally(() => {
      this.#paidRuns.delete(call.id);
      void useCreditsStore.getState().fetchBalance();
    });
  }

  /** Waits until the service has responded to these calls, because only then can it list their jobs. */
  async waitForPaidRuns(calls: readonly AgentToolCall[]): Promise<void> {
    await Promise.all(calls.map(({ id }) => this.#paidRuns.get(id)));
  }

  enqueue(batch: PendingToolResultBatch): void {
    const settled = [...batch.pendingAsyncToolCallIds].reduce((known, id) => {
      const early = this.#earlyResults.get(id);
      this.#earlyResults.delete(id);
      return early ? settleAsyncCall(known, early) : known;
    }, batch);
    this.queue = [...this.queue, settled];
  }

  /** Stores a result that a batch is waiting for. */
  settle(conversationId: string, result: AgentToolResult): void {
    const queue = resolveAsyncCall(this.queue, conversationId, result);
    if (!queue) {
      this.#earlyResults.set(result.toolCallId, result);
      return;
    }
    this.queue = queue;
    this.options.onReady();
  }

  /** Follows the jobs that the call has started. Returns whether its result has to wait for them. */
  trackAsyncToolResult(call: AgentToolCall, outcome: AgentToolOutcome, conversationId: string): boolean {
    showPaymentCard(call, outcome);
    if (!isAsyncAiTool(call.name)) return false;
    const started = readStartedTool(call, outcome);
    if (!started) {
      const { error = 'Tool execution failed' } = outcome;
      showProgress(call, { status: 'failed', error, completedAt: Date.now() });
      return false;
    }
    const { place, image, cost, predictionIds } = started;
    const progress = { ...(cost !== undefined && { cost }), imageCount: Math.max(1, predictionIds.length) };
    if (place) ensureMaterialIteration(place);
    if (place && image) placeGeneratedImage(place, image);
    if (predictionIds.length === 0) {
      showProgress(call, { ...progress, status: 'completed', completedCount: 1, completedAt: Date.now() });
      return false;
    }
    showProgress(call, { ...progress, completedCount: 0 });
    this.jobs.follow(toFollowedTool(call, outcome, conversationId, started));
    return true;
  }

  /** Called after a stop. The agent still needs the results of paid calls, or it would order the same again. */
  keepPaidResults(): void {
    const calls = useAgentStore.getState().messages.flatMap(({ toolCalls = [] }) => toolCalls);
    this.queue = keepCalls(this.queue, getPaidCallIds(calls));
  }

  /** Called when the conversation is left. */
  reset(): void {
    this.jobs.clear();
    this.#earlyResults.clear();
    this.queue = [];
  }
}

const getPaidCallIds = (calls: readonly AgentToolCall[]): ReadonlySet<string> =>
  new Set(calls.filter(isPaidCall).map(({ id }) => id));

/** Splits calls into those that have failed already, the card to show, and those to run. */
export function sortCalls(calls: readonly AgentToolCall[]) {
  const results: AgentToolResult[] = [];
  const toRun: AgentToolCall[] = [];
  let card: AgentToolCall | null = null;
  for (const call of calls) {
    const parseError = toolArgumentParseError(call);
    if (parseError) results.push(toolFailure(call, parseError));
    else if (!isCardTool(call.name)) toRun.push(call);
    else if (card) results.push(toolFailure(call, SECOND_CARD_ERROR));
    else card = call;
  }
  return { results, card, toRun };
}

/**
 * Several edits of the current image are variants of it, but an export after an edit means the edited image. Splitting an
 * image into layers doesn't change which one is current.
 */
const isImageUnclear = ({ name, arguments: args }: AgentToolCall, pendingTools: readonly string[]): boolean =>
  args.imageRef === 'current' &&
  pendingTools.some((tool) => tool === 'generate_image' || (name === 'trigger_export' && tool !== 'segment_image'));

export function showProgress({ id, name }: AgentToolCall, fields: Partial<AiToolExecution> = {}): void {
  useAgentStore
    .getState()
    .setAIToolExecution(id, { toolCallId: id, toolName: name, status: 'executing', startedAt: Date.now(), ...fields });
}

const toFollowedTool = (
  { id, name }: AgentToolCall,
  initialToolResult: AgentToolOutcome,
  conversationId: string,
  { jobId, predictionIds, place, isOwnIteration }: StartedTool,
): FollowedTool => ({
  toolCallId: id,
  toolName: name,
  conversationId,
  initialToolResult,
  place,
  isOwnIteration,
  predictions: predictionIds.map((predictionId, gridPosition) => ({ predictionId, jobId, gridPosition })),
});

/** Shows the payment card that the service sends when the user can't pay for a tool. */
function showPaymentCard({ id }: AgentToolCall, { showCard, cardType, cardData = {}, error }: AgentToolOutcome): void {
  if (!showCard || cardType !== 'payment') return;
  const { question, reason, metadata } = cardData;
  const text = [question, reason, error].find((value): value is string => typeof value === 'string' && value !== '');
  useAgentStore.getState().setActiveCard({
    type: 'payment',
    id: `${id}-payment-card`,
    question: text ?? '',
    options: [],
    selectionMode: 'single',
    allowSkip: true,
    layout: 'list',
    ...(isRecord(metadata) && { metadata }),
  });
}

// Follows the jobs of the agent's AI tools, adds their images to the conversation, and reports when a tool has ended.
import type { AIWebSocketValue } from '@/client/ai/AIWebSocketProvider';
import type { AiJobUpdate } from '@/client/ai/job-updates';
import { type AiPredictionRecord, parsePredictions, toJobUpdate } from '@/client/ai/prediction-records';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { AgentToolOutcome, AgentToolResult } from '@/lib/agent/records';
import { getJobEnd } from '@/lib/operations/job-states';
import { useAgentStore } from '@/stores/agent';
import { useCreditsStore } from '@/stores/credits';
import { isAsyncAiTool } from '../tools/tool-kinds';
import {
  type AsyncToolTracker,
  buildAsyncToolResult,
  countCompletion,
  describeFailure,
  type EndedPrediction,
  hasEnded,
} from './async-tool-result';
import { type IterationPlace, placeGeneratedImage, removeMaterialIteration } from './material-groups';
import { JOB_SOURCES, toMaterialImage } from './started-tool';

export type JobRegistry = Pick<AIWebSocketValue, 'registerPrediction' | 'unregisterPrediction'>;

export interface FollowedTool {
  readonly toolCallId: string;
  readonly toolName: string;
  readonly conversationId: string;
  readonly initialToolResult: AgentToolOutcome;
  readonly predictions: readonly FollowedPrediction[];
  /** Null when the images aren't added to the conversation. */
  readonly place: IterationPlace | null;
  readonly isOwnIteration: boolean;
}

export interface FollowedPrediction {
  readonly predictionId: string;
  readonly jobId: string;
  readonly gridPosition: number;
  /** Set when the job has already ended. */
  readonly end?: AiJobUpdate;
}

interface TrackedPrediction extends FollowedPrediction {
  readonly tool: FollowedTool;
  /** How many responses in a row didn't include this job. */
  readonly misses: number;
}

/** A job missing from this many responses in a row counts as lost. */
const MAX_MISSES = 5;
const LOST_JOB = 'This job no longer exists.';

export interface JobFollowerOptions {
  readonly registry: JobRegistry;
  readonly expectedNamespace: StorageNamespace;
  readonly onToolEnd: (conversationId: string, result: AgentToolResult) => void;
}

export class JobFollower {
  readonly #options: JobFollowerOptions;
  readonly #predictions = new Map<string, TrackedPrediction>();
  readonly #trackers = new Map<string, AsyncToolTracker>();

  constructor(options: JobFollowerOptions) {
    this.#options = options;
  }

  follow(tool: FollowedTool): void {
    const { predictions, place: _, isOwnIteration: __, ...call } = tool;
    const predictionIds = predictions.map(({ predictionId }) => predictionId);
    this.#trackers.set(tool.toolCallId, { ...call, predictionIds, terminalPredictions: new Map() });
    const source = isAsyncAiTool(tool.toolName) ? JOB_SOURCES[tool.toolName] : 'generator';
    for (const prediction of predictions) {
      const { predictionId, jobId, end } = prediction;
      this.#predictions.set(predictionId, { ...prediction, tool, misses: 0 });
      const onUpdate = this.handlePredictionUpdate;
      if (!end) this.#options.registry.registerPrediction({ predictionId, jobId, source, onUpdate });
    }
    for (const { end } of predictions) if (end) this.handlePredictionUpdate(end);
  }

  readonly handlePredictionUpdate = (update: AiJobUpdate): void => {
    const { predictionId, imageId, imageUrl } = update;
    const tracked = this.#predictions.get(predictionId);
    const ended = readEnd(update);
    if (!tracked || !ended) return;
    this.#options.registry.unregisterPrediction(predictionId);
    this.#predictions.delete(predictionId);
    const { tool, gridPosition } = tracked;
    const { aiToolExecutions, setAIToolExecution, updateAIToolExecution } = useAgentStore.getState();
    if (ended.status === 'completed') {
      console.log(`[Agent] Prediction ${predictionId} completed with image ${imageId}`);
      if (tool.place && imageId) placeGeneratedImage(tool.place, toMaterialImage(imageId, imageUrl, gridPosition));
      const execution = aiToolExecutions.get(tool.toolCallId);
      if (execution) setAIToolExecution(tool.toolCallId, countCompletion(execution));
    } else {
      console.log(`[Agent] Prediction ${predictionId} ${ended.status}: ${ended.lastError}`);
      const error = describeFailure(ended);
      updateAIToolExecution(tool.toolCallId, { status: 'failed', error, completedAt: Date.now() });
      void useCreditsStore.getState().fetchBalance(); // the service has refunded the credits
    }
    this.#recordEnd(tool, ended);
  };

  #recordEnd(tool: FollowedTool, ended: EndedPrediction): void {
    const existing = this.#trackers.get(tool.toolCallId);
    if (!existing) return;
    const terminalPredictions = new Map(existing.terminalPredictions).set(ended.predictionId, ended);
    const tracker = { ...existing, terminalPredictions };
    this.#trackers.set(tool.toolCallId, tracker);
    if (!hasEnded(tracker)) return;
    this.#trackers.delete(tool.toolCallId);
    const result = buildAsyncToolResult(tracker);
    if (!result.success && tool.place && tool.isOwnIteration) removeMaterialIteration(tool.place);
    this.#options.onToolEnd(tool.conversationId, { toolCallId: tool.toolCallId, result });
  }

  /** Polls the service, beginning at once. Returns a function that stops the polling. */
  startPolling(intervalMs: number): () => void {
    const abortController = new AbortController();
    let isPolling = false;
    const poll = async () => {
      if (isPolling || this.#predictions.size === 0) return;
      isPolling = true;
      try {
        const requestedIds = [...this.#predictions.keys()];
        const records = await this.#fetchPredictions(requestedIds, abortController.signal);
        if (abortController.signal.aborted || !records) return;
        for (const record of records) this.handlePredictionUpdate(toJobUpdate(record));
        this.#failMissingJobs(requestedIds, records);
      } catch (error) {
        if (!abortController.signal.aborted) console.error('[Agent] Prediction polling error:', error);
      } finally {
        isPolling = false;
      }
    };
    const timer = setInterval(poll, intervalMs);
    void poll();
    return () => {
      clearInterval(timer);
      abortController.abort();
    };
  }

  /** Resolves to null when the service returns an error. */
  async #fetchPredictions(
    predictionIds: readonly string[],
    signal: AbortSignal,
  ): Promise<readonly AiPredictionRecord[] | null> {
    const response = await universalFetch('/api/ai/predictions', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ predictionIds }),
      expectedNamespace: this.#options.expectedNamespace,
      signal,
    });
    return response.ok ? parsePredictions(await response.json()) : null;
  }

  /** Fails jobs that the service no longer has, because the agent would otherwise wait for them forever. */
  #failMissingJobs(requestedIds: readonly string[], records: readonly AiPredictionRecord[]): void {
    const known = new Set(records.map(({ predictionId }) => predictionId));
    for (const predictionId of requestedIds) {
      const tracked = this.#predictions.get(predictionId);
      if (!tracked) continue;
      const misses = known.has(predictionId) ? 0 : tracked.misses + 1;
      this.#predictions.set(predictionId, { ...tracked, misses });
      if (misses < MAX_MISSES) continue;
      this.handlePredictionUpdate(toJobUpdate({ predictionId, status: 'failed', lastError: LOST_JOB }));
    }
  }

  clear(): void {
    for (const id of this.#predictions.keys()) this.#options.registry.unregisterPrediction(id);
    this.#predictions.clear();
    this.#trackers.clear();
  }
}

/** Returns null while the job is running. */
function readEnd({ predictionId, imageId, imageUrl, lastError, ...update }: AiJobUpdate): EndedPrediction | null {
  const status = getJobEnd(update.status);
  return status && { predictionId, status, imageId, imageUrl, lastError };
}

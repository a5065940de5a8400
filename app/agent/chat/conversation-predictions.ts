// Loads the AI jobs of a conversation from the service.
import { parsePredictions, toJobUpdate } from '@/client/ai/prediction-records';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { AgentToolCall } from '@/lib/agent/records';
import { pause } from '@/lib/utils/pause';
import { isRecord, nonEmptyText, numberOrUndefined, toNumber } from '@/lib/utils/records';
import type { FollowedTool } from './job-follower';
import { getImageTitles } from './started-tool';

const RETRY_DELAYS_MS = [1000, 5000, 15_000] as const;

export interface ConversationPrediction {
  readonly record: ReturnType<typeof parsePredictions>[number];
  readonly toolCallId: string;
  readonly materialGroupId?: string;
  readonly iterationIndex?: number;
  readonly gridPosition: number;
  readonly prompt?: string;
  readonly model?: string;
}

/** Retries until it succeeds: without the list, paid jobs would count as lost. */
export async function readConversationPredictions(
  conversationId: string,
  expectedNamespace: StorageNamespace,
  signal: AbortSignal,
): Promise<readonly ConversationPrediction[]> {
  const url = `/api/ai/predictions?conversationId=${encodeURIComponent(conversationId)}&includeTerminal=true`;
  for (let attempt = 0; ; attempt++) {
    try {
      const response = await universalFetch(url, { cache: 'no-store', expectedNamespace, signal });
      if (!response.ok) throw new Error(`HTTP ${response.status}`);
      return parseConversationPredictions(await response.json());
    } catch (error) {
      signal.throwIfAborted();
      console.error('[Agent] Failed to restore conversation predictions:', error);
    }
    await pause(RETRY_DELAYS_MS[attempt] ?? 60_000, signal);
  }
}

/** Oldest first, without predictions that don't belong to a tool call. */
function parseConversationPredictions(body: unknown): readonly ConversationPrediction[] {
  const entries = isRecord(body) && Array.isArray(body.predictions) ? body.predictions : [];
  return entries
    .flatMap((entry: unknown) => {
      const [record] = parsePredictions({ predictions: [entry] });
      if (!record || !isRecord(entry) || !isRecord(entry.predictionMetadata)) return [];
      const { toolCallId, materialGroupId, iterationIndex, gridPosition } = entry.predictionMetadata;
      if (typeof toolCallId !== 'string' || !toolCallId) return [];
      return {
        record,
        toolCallId,
        materialGroupId: nonEmptyText(materialGroupId),
        iterationIndex: numberOrUndefined(iterationIndex),
        gridPosition: toNumber(gridPosition),
        prompt: nonEmptyText(entry.prompt),
        model: nonEmptyText(entry.model),
      };
    })
    .sort((a, b) => (a.record.createdAt ?? 0) - (b.record.createdAt ?? 0));
}

/** Rebuilds the state that the tool had when it was started. Returns null without predictions. */
export function toRestoredTool(
  call: AgentToolCall,
  conversationId: string,
  predictions: readonly ConversationPrediction[],
  findGroupIndex: (materialGroupId: string) => number,
): FollowedTool | null {
  const [first] = predictions;
  if (!first) return null;
  const { materialGroupId, model, record } = first;
  const iterationIndex = first.iterationIndex ?? (call.name === 'generate_image' ? 0 : 1);
  const groupIndex = materialGroupId ? findGroupIndex(materialGroupId) : 0;
  const work = getImageTitles(call);
  const prompt = first.prompt ?? work.prompt;
  const predictionIds = predictions.map((prediction) => prediction.record.predictionId);
  const hasPlace = materialGroupId && call.name !== 'segment_image';
  return {
    toolCallId: call.id,
    toolName: call.name,
    conversationId,
    initialToolResult: {
      success: true,
      result: {
        jobId: record.jobId,
        predictionIds,
        predictionId: record.predictionId,
        materialGroupId,
        iterationIndex,
        groupIndex,
        model,
        prompt,
      },
    },
    place: hasPlace ? { ...work, materialGroupId, iterationIndex, groupIndex, model, prompt } : null,
    isOwnIteration: first.iterationIndex !== undefined,
    predictions: predictions.map(({ record: state, gridPosition }) => {
      const { predictionId, jobId } = state;
      const update = toJobUpdate(state);
      return { predictionId, jobId, gridPosition, ...(update.type !== 'prediction_processing' && { end: update }) };
    }),
  };
}

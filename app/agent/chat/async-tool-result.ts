// Builds the result of an AI tool for the agent, once all of the tool's jobs have ended.
import type { AgentToolOutcome, AiToolExecution } from '@/lib/agent/records';
import { isRecord } from '@/lib/utils/records';

export interface EndedPrediction {
  readonly predictionId: string;
  readonly status: 'completed' | 'failed' | 'censored';
  readonly imageId?: string | null;
  readonly imageUrl?: string | null;
  readonly lastError?: string | null;
}

export interface AsyncToolTracker {
  readonly toolCallId: string;
  readonly toolName: string;
  readonly conversationId: string;
  /** The service's response when it queued the jobs. */
  readonly initialToolResult: AgentToolOutcome;
  readonly predictionIds: readonly string[];
  readonly terminalPredictions: ReadonlyMap<string, EndedPrediction>;
}

export const hasEnded = ({ predictionIds, terminalPredictions }: AsyncToolTracker): boolean =>
  predictionIds.every((id) => terminalPredictions.has(id));

export function buildAsyncToolResult(tracker: AsyncToolTracker): AgentToolOutcome {
  const ended = tracker.predictionIds.flatMap((id) => tracker.terminalPredictions.get(id) ?? []);
  const completed = ended.filter(({ status }) => status === 'completed');
  const failed = ended.filter(({ status }) => status !== 'completed');
  const { result: initial } = tracker.initialToolResult;
  const result = {
    ...(isRecord(initial) && initial),
    status: describeEnd(completed, failed),
    ...describeImages(tracker.toolName, completed),
    ...(failed.length > 0 && {
      failedPredictions: failed.map(({ predictionId, status, lastError }) => ({
        predictionId,
        status,
        error: lastError,
      })),
    }),
  };
  if (completed.length > 0) return { success: true, result };
  return { success: false, error: describeFailure(failed[0]), result };
}

function describeEnd(completed: readonly EndedPrediction[], failed: readonly EndedPrediction[]): string {
  if (failed.length === 0) return 'completed';
  if (completed.length > 0) return 'partial';
  return failed.every(({ status }) => status === 'censored') ? 'censored' : 'failed';
}

export const describeFailure = (prediction: Pick<EndedPrediction, 'status' | 'lastError'> | undefined): string =>
  prediction?.lastError || `Prediction ${prediction?.status ?? 'failed'}`;

function describeImages(toolName: string, completed: readonly EndedPrediction[]): object {
  if (toolName === 'generate_image') {
    return {
      images: completed.map(({ predictionId, imageId, imageUrl }, gridPosition) => ({
        predictionId,
        imageId,
        imageUrl,
        gridPosition,
      })),
      imageIds: completed.flatMap(({ imageId }) => imageId || []),
    };
  }
  const { imageId, imageUrl } = completed[0] ?? {};
  if (toolName === 'segment_image') return imageId ? { setId: imageId, imageId } : {};
  return { ...(imageId && { imageId }), ...(imageUrl && { imageUrl }) };
}

/** Counts one more finished image. */
export function countCompletion(execution: AiToolExecution, now = Date.now()): AiToolExecution {
  const completedCount = (execution.completedCount ?? 0) + 1;
  const isComplete = completedCount >= (execution.imageCount ?? 1);
  const status = execution.status === 'failed' ? 'failed' : isComplete ? 'completed' : 'executing';
  return { ...execution, status, completedCount, ...(isComplete && { completedAt: now }) };
}

// Handles the service's response to an agent's paid order, for the agent and for the editor.
import type { AIQueuedEvent } from '@/desktop/shared/mcp';
import {
  generationMetadataFromPrompt,
  mergeGenerationMetadata,
  normalizeGenerationMetadata,
} from '@/lib/ai/generation-metadata';
import { isRecord, textOrNull, textOrUndefined } from '@/lib/utils/records';
import { isBalanceTooLow } from '@/lib/utils/refusal';
import { getRemoteApiBaseUrl } from '../configuration';
import type { ToolArguments } from './results';

export const getDesktopTopUpUrl = (): string => `${getRemoteApiBaseUrl()}/editor?topup=1`;

/** Replaces an error about insufficient credits with instructions for buying more. */
export function withDesktopPaywallGuidance(data: unknown, status: number): unknown {
  if (!isRecord(data) || !isBalanceTooLow(status, data)) return data;
  const { required, current } = data;
  return {
    error: 'insufficient_credits',
    message:
      'Glimbra needs more credits for this Desktop MCP generation. Ask the user to buy credits, then retry the tool call.',
    ...(typeof required === 'number' && { requiredCredits: required }),
    ...(typeof current === 'number' && { currentCredits: current }),
    topUpUrl: getDesktopTopUpUrl(),
    agentInstruction:
      'Tell the user to open topUpUrl, sign in to Glimbra, buy credits, then ask you to retry the Desktop MCP generation.',
    originalError: data,
  };
}

/** Uses the metadata that the agent gave, and completes it from the prompt. */
export const describeGeneration = ({ userDescription, usage, subUsage, styles, prompt }: ToolArguments) =>
  mergeGenerationMetadata(
    normalizeGenerationMetadata({ userDescription, usage, subUsage, styles }),
    generationMetadataFromPrompt(textOrUndefined(prompt)),
  );

/** Creates the event by which the editor tracks the job. Null when the response names neither a job nor a balance. */
export function createAIQueuedEvent(tool: string, data: unknown, body: ToolArguments): AIQueuedEvent | null {
  if (!isRecord(data)) return null;
  const { predictionId, creditsRemaining, creditsReserved } = data;
  const jobId = textOrNull(data.jobId);
  const ids: readonly unknown[] = Array.isArray(data.predictionIds) ? data.predictionIds : [predictionId];
  const predictionIds = ids.filter((id) => typeof id === 'string');
  const isNumber = (value: unknown): value is number => Number.isFinite(value);
  if (!jobId && predictionIds.length === 0 && !isNumber(creditsRemaining)) return null;
  const generationMeta = tool === 'glimbra_ai_generate' ? describeGeneration(body) : undefined;
  return {
    tool,
    jobId,
    predictionIds,
    generatedAt: Date.now(),
    ...(isNumber(creditsReserved) && { creditsReserved }),
    ...(isNumber(creditsRemaining) && { creditsRemaining }),
    ...(generationMeta && { generationMeta }),
  };
}

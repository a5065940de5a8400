// Reads what the service says when it has queued the job of an AI tool.
import type { PredictionRegistration } from '@/client/ai/job-updates';
import type { AgentMaterialImage, AgentToolCall, AgentToolOutcome } from '@/lib/agent/records';
import { isRecord } from '@/lib/utils/records';
import { type AsyncAiToolName, isAsyncAiTool } from '../tools/tool-kinds';
import type { IterationPlace } from './material-groups';

export interface StartedTool {
  readonly jobId: string;
  readonly predictionIds: readonly string[];
  /** Where its images go. Null for layers: they aren't images of the conversation. */
  readonly place: IterationPlace | null;
  /** The iteration was made for this call: when nothing comes of it, it goes. */
  readonly isOwnIteration: boolean;
  /** There already. */
  readonly image: AgentMaterialImage | null;
  /** Hundredths of a credit. */
  readonly cost?: number;
}

export const JOB_SOURCES: Readonly<Record<AsyncAiToolName, PredictionRegistration['source']>> = {
  generate_image: 'generator',
  vectorize_image: 'generator',
  edit_image: 'edit',
  upscale_image: 'upscale',
  segment_image: 'segment',
};

/** Null when nothing was started. */
export function readStartedTool(call: AgentToolCall, { success, result }: AgentToolOutcome): StartedTool | null {
  if (!success || !isRecord(result) || !isAsyncAiTool(call.name)) return null;
  const { creditsReserved } = result;
  const jobId = readText(result.jobId) ?? '';
  const place = readPlace(call, result);
  const imageId = readText(result.imageId);
  return {
    jobId,
    predictionIds: readPredictionIds(result),
    place,
    isOwnIteration: call.name === 'generate_image' || typeof result.iterationIndex === 'number',
    image: place && imageId ? toMaterialImage(imageId, readText(result.imageUrl)) : null,
    ...(typeof creditsReserved === 'number' && { cost: Math.round(100 * creditsReserved) }),
  };
}

export const toMaterialImage = (aiImageId: string, imageUrl?: string | null, gridPosition = 0): AgentMaterialImage => ({
  id: crypto.randomUUID(),
  aiImageId,
  gridPosition,
  imageUrl: imageUrl || `/api/static/image/${aiImageId}`,
});

function readPredictionIds({ predictionIds, predictionId }: Readonly<Record<string, unknown>>): readonly string[] {
  const ids = Array.isArray(predictionIds) ? predictionIds : [predictionId];
  return ids.filter((id): id is string => typeof id === 'string' && id !== '');
}

function readPlace(call: AgentToolCall, result: Readonly<Record<string, unknown>>): IterationPlace | null {
  const materialGroupId = readText(result.materialGroupId);
  if (!materialGroupId || call.name === 'segment_image') return null;
  const isNew = call.name === 'generate_image';
  const prompt = isNew ? readText(result.prompt) : undefined;
  return {
    materialGroupId,
    iterationIndex: isNew ? 0 : (readNumber(result.iterationIndex) ?? 1),
    groupIndex: readNumber(result.groupIndex),
    model: readText(result.model),
    ...describeWork(call),
    ...(prompt && { prompt }),
  };
}

/** How the images of a call are titled. */
export function describeWork({ name, arguments: args }: AgentToolCall): Pick<IterationPlace, 'prompt' | 'editPrompt'> {
  const prompt = readText(args.prompt);
  const scaleFactor = readText(args.scaleFactor);
  switch (name) {
    case 'edit_image':
      return { prompt: prompt ? `Edit: ${prompt}` : 'Edit', editPrompt: prompt };
    case 'vectorize_image':
      return { prompt: 'Vectorized image', editPrompt: 'Vectorize to SVG' };
    case 'upscale_image':
      return { prompt: 'Upscaled image', editPrompt: scaleFactor ? `Upscale ${scaleFactor}` : 'Upscale' };
    default:
      return { prompt: readText(args.customPrompt) };
  }
}

const readText = (value: unknown): string | undefined => (typeof value === 'string' && value ? value : undefined);
const readNumber = (value: unknown): number | undefined => (typeof value === 'number' ? value : undefined);

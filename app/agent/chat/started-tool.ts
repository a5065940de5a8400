// Parses the service's response to the call of an AI tool, which queues a job or returns an image at once.
import type { PredictionRegistration } from '@/client/ai/job-updates';
import type { AgentMaterialImage, AgentToolCall, AgentToolOutcome } from '@/lib/agent/records';
import { isNonEmptyText, isRecord, nonEmptyText, numberOrUndefined, toText } from '@/lib/utils/records';
import { type AsyncAiToolName, isAsyncAiTool } from '../tools/tool-kinds';
import type { IterationPlace } from './material-groups';

export interface StartedTool {
  readonly jobId: string;
  readonly predictionIds: readonly string[];
  /** The iteration for the images. Null for layers, which aren't images of the conversation. */
  readonly place: IterationPlace | null;
  /** Set when the iteration was created for this call. It is then removed if the call fails. */
  readonly isOwnIteration: boolean;
  /** Set when the service has returned the image at once. */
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

/** Returns null when nothing was started. */
export function readStartedTool(call: AgentToolCall, { success, result }: AgentToolOutcome): StartedTool | null {
  if (!success || !isRecord(result) || !isAsyncAiTool(call.name)) return null;
  const { creditsReserved } = result;
  const jobId = toText(result.jobId);
  const place = readPlace(call, result);
  const imageId = nonEmptyText(result.imageId);
  return {
    jobId,
    predictionIds: readPredictionIds(result),
    place,
    isOwnIteration: call.name === 'generate_image' || typeof result.iterationIndex === 'number',
    image: place && imageId ? toMaterialImage(imageId, nonEmptyText(result.imageUrl)) : null,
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
  return ids.filter(isNonEmptyText);
}

function readPlace(call: AgentToolCall, result: Readonly<Record<string, unknown>>): IterationPlace | null {
  const materialGroupId = nonEmptyText(result.materialGroupId);
  if (!materialGroupId || call.name === 'segment_image') return null;
  const isNew = call.name === 'generate_image';
  const prompt = isNew ? nonEmptyText(result.prompt) : undefined;
  return {
    materialGroupId,
    iterationIndex: isNew ? 0 : (numberOrUndefined(result.iterationIndex) ?? 1),
    groupIndex: numberOrUndefined(result.groupIndex),
    model: nonEmptyText(result.model),
    ...getImageTitles(call),
    ...(prompt && { prompt }),
  };
}

/** Returns the titles for the group and the iteration of a call's images. */
export function getImageTitles({
  name,
  arguments: args,
}: AgentToolCall): Pick<IterationPlace, 'prompt' | 'editPrompt'> {
  const prompt = nonEmptyText(args.prompt);
  const scaleFactor = nonEmptyText(args.scaleFactor);
  switch (name) {
    case 'edit_image':
      return { prompt: prompt ? `Edit: ${prompt}` : 'Edit', editPrompt: prompt };
    case 'vectorize_image':
      return { prompt: 'Vectorized image', editPrompt: 'Vectorize to SVG' };
    case 'upscale_image':
      return { prompt: 'Upscaled image', editPrompt: scaleFactor ? `Upscale ${scaleFactor}` : 'Upscale' };
    default:
      return { prompt: nonEmptyText(args.customPrompt) };
  }
}

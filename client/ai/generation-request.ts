import type { GenerationMeta } from '@/desktop/shared/materials';
import { buildIconPrompt } from '@/lib/ai/icon-prompt';
import { normalizeIconStyleId } from '@/lib/ai/icon-styles';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import type { ReferenceImages } from './reference-images';

/** The user's input at the moment of the click. */
export interface GenerationInputs {
  /** As typed. */
  readonly description: string;
  readonly style: string | null;
  readonly usage: string | null;
  readonly subUsage: string | null;
  readonly model: AiGenerationModel;
  readonly numImages: number;
  /** Image URLs. */
  readonly references: readonly string[];
  readonly realtimeSearching: boolean;
  /** The price on the button, in hundredths of a credit. References still being measured may add to it. */
  readonly price: number;
}

export interface AiQueueRequest {
  readonly prompt: string;
  readonly numImages: number;
  readonly styles: readonly string[];
  readonly model: string;
  readonly referenceImages?: ReferenceImages['referenceImages'];
  readonly referenceImageData?: ReferenceImages['referenceImageData'];
  readonly referenceImageMegapixels?: number;
  readonly userDescription: string;
  readonly usage: string | null;
  readonly subUsage: string | null;
  readonly realtimeSearching?: boolean;
}

export function buildAiQueueRequest(
  inputs: GenerationInputs,
  { referenceImages, referenceImageData }: ReferenceImages,
  referenceImageMegapixels: number,
): AiQueueRequest {
  const { description, usage, subUsage, model } = inputs;
  const style = normalizeIconStyleId(inputs.style) ?? '';
  return {
    prompt: buildIconPrompt(description, style, usage, subUsage),
    numImages: Math.max(1, inputs.numImages),
    styles: style ? [style] : [],
    model: model.id,
    ...(referenceImages.length > 0 && { referenceImages }),
    ...(referenceImageData.length > 0 && { referenceImageData }),
    ...(model.hasDynamicPricing && { referenceImageMegapixels }),
    userDescription: description,
    usage,
    subUsage,
    ...(model.supportsRealtimeSearching && { realtimeSearching: inputs.realtimeSearching }),
  };
}

/** The settings stored with the images, so that they can be reused. */
export const describeRequest = ({ userDescription, usage, subUsage, styles }: AiQueueRequest): GenerationMeta => ({
  userDescription,
  usage,
  subUsage,
  styles,
});

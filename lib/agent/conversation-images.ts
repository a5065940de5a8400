import type { AgentImageReference, AgentMaterialGroup, AgentMaterialImage } from './records';

/** The most images that one message can refer to. */
export const MAX_IMAGE_REFERENCES = 4;

/** Lists each image of the conversation once, at its first occurrence. */
export function listConversationImages(groups: readonly AgentMaterialGroup[]): readonly AgentImageReference[] {
  const images = new Map<string, AgentImageReference>();
  for (const { groupIndex, iterations } of groups) {
    for (const { iterationIndex, images: found } of iterations) {
      for (const image of found) {
        if (image.aiImageId && !images.has(image.aiImageId)) {
          images.set(image.aiImageId, { ...image, groupIndex, iterationIndex });
        }
      }
    }
  }
  return [...images.values()];
}

export const isIconSetImage = (image: AgentMaterialImage | null): boolean =>
  image?.generationMeta?.iconSet !== undefined;

import type { AgentImageReference, AgentMaterialGroup, AgentMaterialImage } from './records';

/** A message can't speak of more. */
export const MAX_IMAGE_REFERENCES = 4;

/** Each image of the conversation once, where it stands first. */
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

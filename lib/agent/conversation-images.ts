import type { AgentImageReference, AgentMaterialGroup } from './records';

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

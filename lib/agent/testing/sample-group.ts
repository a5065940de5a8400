import type { AgentMaterialGroup, AgentMaterialImage } from '../records';

const IMAGE_URL = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')}`;

export const sampleImage = (aiImageId: string, given: Partial<AgentMaterialImage> = {}): AgentMaterialImage => ({
  id: aiImageId,
  aiImageId,
  gridPosition: 0,
  imageUrl: IMAGE_URL,
  ...given,
});

/** A group with one iteration, which holds the given images. */
export function sampleGroup(
  images: readonly AgentMaterialImage[],
  given: Partial<AgentMaterialGroup> = {},
): AgentMaterialGroup {
  const { id = 'group', createdAt = '' } = given;
  const iteration = {
    id: `${id}-0`,
    groupId: id,
    iterationIndex: 0,
    editPrompt: null,
    createdAt,
    images: images.map((image, gridPosition) => ({ ...image, gridPosition })),
  };
  return {
    id,
    conversationId: 'c',
    groupIndex: 0,
    prompt: '',
    model: '',
    createdAt,
    iterations: [iteration],
    ...given,
  };
}

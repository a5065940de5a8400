// Converts conversations and their images to the format that the agent's page expects.
import type { Account } from '../state/accounts';
import { toIsoTime } from '../state/clock';
import {
  type Conversation,
  isIterationRunning,
  type MaterialGroup,
  type Message,
  type PlacedImage,
  placeImages,
} from '../state/conversations';
import { getImageUrl } from '../state/images';

export const describeConversation = ({ id, title, createdAt, updatedAt }: Conversation) => ({
  id,
  title,
  createdAt: toIsoTime(createdAt),
  updatedAt: toIsoTime(updatedAt),
});

export function describeMessage({ images }: Account, conversation: Conversation, message: Message) {
  const { referenceImageIds, createdAt, ...rest } = message;
  const references = conversation
    .placedImages(images)
    .filter(({ image }) => referenceImageIds?.includes(image.id))
    .map((placed) => ({
      ...describePlacedImage(placed),
      groupIndex: placed.groupIndex,
      iterationIndex: placed.iterationIndex,
    }));
  return {
    ...rest,
    createdAt: toIsoTime(createdAt),
    ...(references.length > 0 && { metadata: { imageReferences: references } }),
  };
}

/** The same state must always give the same JSON because pages compare it as text. */
export const describeGroups = ({ images }: Account, { id: conversationId, groups }: Conversation) =>
  groups.flatMap((group) => {
    const iterations = describeIterations(images, group);
    if (iterations.length === 0) return [];
    const { id, groupIndex, prompt, model, createdAt } = group;
    return { id, conversationId, groupIndex, prompt, model, createdAt: toIsoTime(createdAt), iterations };
  });

/** A running iteration is listed even without images. One whose images failed or were deleted is left out. */
const describeIterations = (library: Account['images'], group: MaterialGroup) =>
  group.iterations.flatMap((iteration) => {
    const placed = placeImages(library, group, iteration);
    if (placed.length === 0 && !isIterationRunning(iteration)) return [];
    const { id, iterationIndex, editPrompt, createdAt } = iteration;
    const images = placed.map(describePlacedImage);
    return { id, groupId: group.id, iterationIndex, editPrompt, createdAt: toIsoTime(createdAt), images };
  });

const describePlacedImage = ({ image, gridPosition }: PlacedImage) => ({
  id: image.id,
  aiImageId: image.id,
  gridPosition,
  imageUrl: getImageUrl(image),
  ...(image.displayName !== null && { displayName: image.displayName }),
  ...(image.kind === 'ai' && image.generationMeta && { generationMeta: image.generationMeta }),
});

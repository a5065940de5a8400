import { listConversationImages, MAX_IMAGE_REFERENCES } from '@/lib/agent/conversation-images';
import type { AgentImageReference, AgentMaterialGroup } from '@/lib/agent/records';

const MAX_ID_LENGTH = 200;

/** Returns a message's images without duplicates, or null when one of them doesn't exist or there are too many. */
export function findReferencedImages(
  ids: readonly string[],
  groups: readonly AgentMaterialGroup[],
): readonly AgentImageReference[] | null {
  if (ids.length > MAX_IMAGE_REFERENCES || ids.some((id) => !id.trim() || id.length > MAX_ID_LENGTH)) return null;
  const images = new Map(listConversationImages(groups).map((image) => [image.aiImageId, image]));
  const found = [...new Set(ids)].map((id) => images.get(id));
  return found.every((image) => image !== undefined) ? found : null;
}

// Remembers in which conversations the user has stopped the agent, so that it doesn't go on when one is reopened.
import { isNonEmptyText } from '@/lib/utils/records';

/**
 * The newest stops are at the end of the list. With 20 ids stored, noting another drops the first,
 * and that conversation then reads as not stopped.
 */
const MAX_CONVERSATIONS = 20;

const toKey = (userId: string) => `glimbra:agent-stopped:${userId}`;

function readIds(userId: string): readonly string[] {
  // Blocked storage and malformed JSON both count as an empty list, so reading never throws.
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(toKey(userId)) ?? '[]');
    return Array.isArray(stored) ? stored.filter(isNonEmptyText) : [];
  } catch {
    return [];
  }
}

export const isConversationStopped = (userId: string, id: string): boolean => readIds(userId).includes(id);

export function noteConversationStopped(userId: string, id: string, isStopped: boolean): void {
  // Stopping a conversation twice writes nothing and leaves its place in the order unchanged.
  if (isStopped === isConversationStopped(userId, id)) return;
  const others = readIds(userId).filter((known) => known !== id);
  const ids = isStopped ? [...others, id].slice(-MAX_CONVERSATIONS) : others;
  try {
    localStorage.setItem(toKey(userId), JSON.stringify(ids));
  } catch (error) {
    console.warn('[Agent] Failed to store that a conversation was stopped:', error);
  }
}

import { useEffect, useState } from 'react';
import { useAgentStore } from '@/stores/agent';

/** The choice in the card that was shown last. */
let latest: { readonly card: string; readonly choice: unknown } | null = null;

/** Like `useState`, but a card that is shown again because its answer couldn't be sent still has its choice. */
export function useChoice<Choice>(card: string, createInitial: () => Choice) {
  // The agent may ask the same question again. The user's last message tells the two cards apart.
  const [messageId] = useState(getLastUserMessageId);
  const key = `${messageId} ${card}`;
  const [choice, setChoice] = useState(() => (latest?.card === key ? (latest.choice as Choice) : createInitial()));
  useEffect(() => {
    latest = { card: key, choice };
  }, [key, choice]);
  return [choice, setChoice] as const;
}

const getLastUserMessageId = () => useAgentStore.getState().messages.findLast(({ role }) => role === 'user')?.id;

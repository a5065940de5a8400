import { useEffect, useState } from 'react';

/** The choice in the card that was shown last. */
let latest: { readonly card: string; readonly choice: unknown } | null = null;

/** Like `useState`, but a card that is shown again because its answer couldn't be sent still has its choice. */
export function useChoice<Choice>(card: string, createInitial: () => Choice) {
  const [choice, setChoice] = useState(() => (latest?.card === card ? (latest.choice as Choice) : createInitial()));
  useEffect(() => {
    latest = { card, choice };
  }, [card, choice]);
  return [choice, setChoice] as const;
}

import { useEffect } from 'react';
import { useAgentStore } from '@/stores/agent';
import { useCreditsStore } from '@/stores/credits';

/** What the agent has done in its turn may have cost something. */
export function useCurrentBalance(): void {
  useEffect(
    () =>
      useAgentStore.subscribe(
        ({ isStreaming }) => isStreaming,
        (isStreaming) => {
          if (!isStreaming) void useCreditsStore.getState().fetchBalance();
        },
      ),
    [],
  );
}

import { useEffect } from 'react';
import { useAgentStore } from '@/stores/agent';
import { useCreditsStore } from '@/stores/credits';

/** Refreshes the balance after each turn of the agent, which may have cost credits. */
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

import { useEffect } from 'react';
import { useStableCallback } from '@/components/ui';

/** Asks at once and then regularly while it is needed, but never while an answer is still to come. */
export function usePolling(isNeeded: boolean, intervalMs: number, ask: () => Promise<void>): void {
  const askNow = useStableCallback(ask);
  useEffect(() => {
    if (!isNeeded) return;
    let isAsking = false;
    const poll = async () => {
      if (isAsking) return;
      isAsking = true;
      await askNow();
      isAsking = false;
    };
    const timer = setInterval(poll, intervalMs);
    void poll();
    return () => clearInterval(timer);
  }, [isNeeded, intervalMs, askNow]);
}

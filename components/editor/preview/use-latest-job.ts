import { type DependencyList, useEffect, useRef } from 'react';

const DEBOUNCE_MS = 100;

/**
 * Debounces slow work and runs one job at a time. A newer change or an unmount aborts running and pending jobs: `work`
 * checks the signal after each `await`.
 */
export function useLatestJob(work: (signal: AbortSignal) => Promise<void>, changes: DependencyList): void {
  const queue = useRef<Promise<void>>(Promise.resolve());
  useEffect(() => {
    const job = new AbortController();
    const { signal } = job;
    const timer = setTimeout(() => {
      queue.current = queue.current.then(() => (signal.aborted ? undefined : work(signal)));
    }, DEBOUNCE_MS);
    return () => {
      clearTimeout(timer);
      job.abort();
    };
  }, changes);
}

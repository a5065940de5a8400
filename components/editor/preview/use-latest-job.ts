import { type DependencyList, useEffect, useRef } from 'react';

const DELAY = 100;

/**
 * Runs slow work some time after the last change, one piece after the other. A newer change, or the end of the
 * component, aborts what runs or waits; the work looks at the signal after each wait.
 */
export function useLatestJob(work: (signal: AbortSignal) => Promise<void>, changes: DependencyList): void {
  const queue = useRef<Promise<void>>(Promise.resolve());
  useEffect(() => {
    const job = new AbortController();
    const { signal } = job;
    const timer = setTimeout(() => {
      queue.current = queue.current.then(() => (signal.aborted ? undefined : work(signal)));
    }, DELAY);
    return () => {
      clearTimeout(timer);
      job.abort();
    };
  }, changes);
}

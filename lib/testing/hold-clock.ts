import { onTestFinished, vi } from 'vitest';

/** From here on, time passes only by `vi.advanceTimersByTime`: quick clicks are quick on any machine. */
export function holdClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
}

/** Limits of time (`AbortSignal.timeout`) end only by the function that this gives, which says how many it has ended. */
export function holdLimits(): () => number {
  let limits: AbortController[] = [];
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => {
    const limit = new AbortController();
    limits.push(limit);
    return limit.signal;
  });
  onTestFinished(() => timeout.mockRestore());
  return () => {
    const ended = limits;
    limits = [];
    for (const limit of ended) limit.abort(new DOMException('Too late', 'TimeoutError'));
    return ended.length;
  };
}

import { onTestFinished, vi } from 'vitest';

/** From here on, timers only advance by `vi.advanceTimersByTime`, so that quick clicks are quick on any machine. */
export function freezeClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
}

/** `AbortSignal.timeout` signals only time out when the returned function is called. It returns how many did. */
export function freezeTimeouts(): () => number {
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

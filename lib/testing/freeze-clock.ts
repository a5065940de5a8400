import { onTestFinished, vi } from 'vitest';

/** From here on, timers only advance by `vi.advanceTimersByTime`, so that quick clicks are quick on any machine. */
export function freezeClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
}

/** `AbortSignal.timeout` signals only time out when the returned function is called. It returns how many did. */
export function freezeTimeouts(): () => number {
  let controllers: AbortController[] = [];
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => {
    const controller = new AbortController();
    controllers.push(controller);
    return controller.signal;
  });
  onTestFinished(() => timeout.mockRestore());
  return () => {
    const aborted = controllers;
    controllers = [];
    for (const controller of aborted) controller.abort(new DOMException('Too late', 'TimeoutError'));
    return aborted.length;
  };
}

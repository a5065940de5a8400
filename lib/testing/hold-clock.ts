import { onTestFinished, vi } from 'vitest';

/** From here on, time passes only by `vi.advanceTimersByTime`: quick clicks are quick on any machine. */
export function holdClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
}

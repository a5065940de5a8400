import type { PageTime } from './pack-time';

/** Runs `work`, and measures how long it takes and how long the page freezes. */
export async function watchPage(work: () => Promise<void>): Promise<PageTime> {
  const start = performance.now();
  let pause = 0;
  let last = start;
  const tick = () => {
    const now = performance.now();
    pause = Math.max(pause, now - last);
    last = now;
  };
  const timer = setInterval(tick);
  await work();
  tick();
  clearInterval(timer);
  return { milliseconds: last - start, pause };
}

/** Delays background work until the page has loaded and its visible images are stable. */

export interface SettleOptions {
  readonly windowLoadTimeoutMs?: number;
  readonly imageLoadTimeoutMs?: number;
}

/** Images still change while the first panels mount. */
const EARLIEST_SETTLE_MS = 1200;
const IMAGE_WAIT_MS = 1000;
const POLL_MS = 200;

let settled: Promise<void> | null = null;

/** All callers share the wait that the first call starts. */
export function waitForPageSettled(options: SettleOptions = {}): Promise<void> {
  if (typeof document === 'undefined') return Promise.resolve();
  settled ??= settle(options);
  return settled;
}

/** Runs the callback in an idle moment after the page has settled. Returns a function that cancels it. */
export function scheduleAfterPageSettled(
  callback: () => void,
  { idleTimeoutMs = 5000, ...options }: SettleOptions & { readonly idleTimeoutMs?: number } = {},
): () => void {
  let isCancelled = false;
  const run = () => {
    if (!isCancelled) callback();
  };
  void waitForPageSettled(options).then(() => {
    if (isCancelled) return;
    if ('requestIdleCallback' in globalThis) requestIdleCallback(run, { timeout: idleTimeoutMs });
    else setTimeout(run);
  });
  return () => {
    isCancelled = true;
  };
}

async function settle({ windowLoadTimeoutMs = 2500, imageLoadTimeoutMs = 4000 }: SettleOptions): Promise<void> {
  if (document.readyState !== 'complete') {
    await Promise.race([
      new Promise((resolve) => addEventListener('load', resolve, { once: true })),
      wait(windowLoadTimeoutMs),
    ]);
  }
  const start = performance.now();
  const end = start + imageLoadTimeoutMs;
  const waitAtMost = (milliseconds: number) => wait(Math.min(milliseconds, end - performance.now()));
  let previous: string | null = null;
  while (performance.now() < end) {
    const images = [...document.images].filter(isVisible);
    const loading = images.filter((image) => !image.complete);
    if (loading.length > 0) {
      await Promise.race([Promise.all(loading.map(waitForImage)), waitAtMost(IMAGE_WAIT_MS)]);
      continue;
    }
    const signature = images.map((image) => `${image.currentSrc || image.src} ${image.naturalWidth}`).join('\n');
    if (signature === previous && performance.now() >= start + EARLIEST_SETTLE_MS) return;
    previous = signature;
    await waitAtMost(POLL_MS);
  }
}

function isVisible(image: HTMLImageElement): boolean {
  const { width, height, top, right, bottom, left } = image.getBoundingClientRect();
  return width > 0 && height > 0 && bottom >= 0 && right >= 0 && top <= innerHeight && left <= innerWidth;
}

function waitForImage(image: HTMLImageElement): Promise<unknown> {
  return new Promise((resolve) => {
    image.addEventListener('load', resolve, { once: true });
    image.addEventListener('error', resolve, { once: true });
  });
}

function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

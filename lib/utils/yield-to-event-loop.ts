/** Yields to the event loop, so that the page can handle input during long work. */
export async function yieldToEventLoop(): Promise<void> {
  await globalThis.scheduler?.yield?.();
}

/** Returns a function to call after each small step of long work. It yields at most every `maxMs` milliseconds. */
export function createYielder(maxMs = 20): () => Promise<void> {
  let last = performance.now();
  return async () => {
    if (performance.now() - last < maxMs) return;
    await yieldToEventLoop();
    last = performance.now();
  };
}

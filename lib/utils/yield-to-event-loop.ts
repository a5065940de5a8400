/** Yields to the event loop, so that the page can handle input during long work. */
export async function yieldToEventLoop(): Promise<void> {
  await globalThis.scheduler?.yield?.();
}

/** Returns a function to call after each small step of long work. It yields at most every `longestMs` milliseconds. */
export function createYielder(longestMs = 20): () => Promise<void> {
  let last = performance.now();
  return async () => {
    if (performance.now() - last < longestMs) return;
    await yieldToEventLoop();
    last = performance.now();
  };
}

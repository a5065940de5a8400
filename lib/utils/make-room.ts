/** Lets the page answer its user in the middle of long work. */
export async function makeRoom(): Promise<void> {
  await globalThis.scheduler?.yield?.();
}

/** The same for work in many small steps: to be called after each. Most of them don't wait. */
export function makeRoomOften(longestMs = 20): () => Promise<void> {
  let last = performance.now();
  return async () => {
    if (performance.now() - last < longestMs) return;
    await makeRoom();
    last = performance.now();
  };
}

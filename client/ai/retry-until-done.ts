const DELAYS_MS = [0, 5000, 15_000, 60_000, 300_000];

/** Repeats `attempt` until it resolves to true: at once, then less and less often, for some minutes. */
export async function retryUntilDone(attempt: () => Promise<boolean>, isWanted: () => boolean): Promise<void> {
  for (const delay of DELAYS_MS) {
    if (delay > 0) await new Promise((resolve) => setTimeout(resolve, delay));
    if (!isWanted() || (await attempt())) return;
  }
}

/**
 * Lets one tab at a time do something. Resolves to a function that ends the turn, or to null while another tab has it.
 * A turn also ends with its tab. Where site data is blocked there are no locks, and every tab gets a turn.
 */
export function acquireTabLock(name: string): Promise<(() => void) | null> {
  return new Promise((resolve) => {
    const holdLock = (lock: Lock | null) => (lock ? new Promise<void>((end) => resolve(end)) : resolve(null));
    const requestLock = async () => navigator.locks.request(name, { ifAvailable: true }, holdLock);
    requestLock().catch(() => resolve(() => {}));
  });
}

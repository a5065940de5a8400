/**
 * Acquires a lock that only one tab at a time can hold. Resolves to a function that releases the lock, or to null while
 * another tab holds it. Closing the tab also releases it. Browsers that block site data have no locks, so callers there
 * always succeed.
 */
export function acquireTabLock(name: string): Promise<(() => void) | null> {
  return new Promise((resolve) => {
    const holdLock = (lock: Lock | null) => (lock ? new Promise<void>((end) => resolve(end)) : resolve(null));
    const requestLock = async () => navigator.locks.request(name, { ifAvailable: true }, holdLock);
    requestLock().catch(() => resolve(() => {}));
  });
}

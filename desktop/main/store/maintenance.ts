// Periodic maintenance of the store while the host runs.
import type { DesktopStore } from './desktop-store';
import { restoreReserve } from './disk-reserve';
import { renewSafetyCopy } from './repair/safety-copy';

const FIRST_DELAY_MS = 15_000;
const INTERVAL_MS = 10 * 60_000;

/** Stops by itself once the store is closed. */
export function startStoreMaintenance({ db, databasePath, userDataPath }: DesktopStore): void {
  const run = async () => {
    if (!db.open) return clearInterval(timer);
    try {
      restoreReserve(userDataPath);
      await renewSafetyCopy(db, databasePath);
    } catch (error) {
      if (db.open) console.warn('[DesktopStore] Failed to renew the disk reserve or the safety copy:', error);
    }
  };
  const timer = setInterval(run, INTERVAL_MS).unref();
  setTimeout(run, FIRST_DELAY_MS).unref();
}

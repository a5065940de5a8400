// Lets the rest of the host report damage to the database, and learn of repairs.
import type { DesktopStore } from '../desktop-store';
import { isDamage } from './damage';
import { REPAIR_NOTICE_KEY, requestIntegrityCheck } from './intact-database';

/** Returns true once after a repair, so that the user learns that something may be missing. */
export function consumeRepairNotice(store: DesktopStore): boolean {
  const isNew = store.getSetting(REPAIR_NOTICE_KEY) !== null;
  if (isNew) store.deleteSetting(REPAIR_NOTICE_KEY);
  return isNew;
}

/** Call this with the error of a failed store operation: if the database is damaged, the next start repairs it. */
export function noteStoreFailure(store: DesktopStore, error: unknown): void {
  if (isDamage(error)) requestIntegrityCheck(store.databasePath);
}

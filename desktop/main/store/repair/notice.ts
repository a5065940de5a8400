// What the rest of the host has to do with damaged databases: it tells of failures, and hears of repairs.
import type { DesktopStore } from '../desktop-store';
import { isDamage } from './damage';
import { REPAIR_NOTICE_KEY, suspectDamage } from './sound-database';

/** True once after a repair: the user has to know that something may be missing. */
export function consumeRepairNotice(store: DesktopStore): boolean {
  const isNew = store.getSetting(REPAIR_NOTICE_KEY) !== null;
  if (isNew) store.deleteSetting(REPAIR_NOTICE_KEY);
  return isNew;
}

/** Whoever couldn't do something tells why. When the database is to blame, the next start repairs it. */
export function noteStoreFailure(store: DesktopStore, error: unknown): void {
  if (isDamage(error)) suspectDamage(store.databasePath);
}

/** Whom a record in the page's own databases belongs to. */

export { toStorageUserId } from '@/stores/session';

export interface OwnedRecord {
  /** A user's id or "guest"; empty in some old records. */
  readonly storageUserId?: string | null;
  /** Who has a copy of it in their account. */
  readonly takenBy?: readonly string[];
}

/**
 * What guests left on this device is there for everybody who hasn't taken it into their account: deleted there, it would
 * come back. `owner` comes from `toStorageUserId`.
 */
export const isVisibleToOwner = ({ storageUserId, takenBy = [] }: OwnedRecord, owner: string): boolean =>
  storageUserId === owner || ((!storageUserId || storageUserId === 'guest') && !takenBy.includes(owner));

/** What guests left keeps its name for everybody. True for records that aren't the page's own, too. */
export const mayRename = ({ storageUserId }: OwnedRecord, owner: string): boolean =>
  !storageUserId || storageUserId === owner;

/** The owners of records in the page's own databases. */

export { toStorageUserId } from '@/stores/session';

export interface OwnedRecord {
  /** A user's id or "guest"; empty in some old records. */
  readonly storageUserId?: string | null;
  /** The users who have a copy in their account. */
  readonly takenBy?: readonly string[];
}

/**
 * Guests' records are visible to all users except those who have a copy in their account: if they deleted that copy,
 * the record would reappear. `owner` comes from `toStorageUserId`.
 */
export const isVisibleToOwner = ({ storageUserId, takenBy = [] }: OwnedRecord, owner: string): boolean =>
  storageUserId === owner || ((!storageUserId || storageUserId === 'guest') && !takenBy.includes(owner));

/** Signed-in users can't rename guests' records. Records of the host and the cloud have no `storageUserId`. */
export const mayRename = ({ storageUserId }: OwnedRecord, owner: string): boolean =>
  !storageUserId || storageUserId === owner;

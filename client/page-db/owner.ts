/** Whom a record in the page's own databases belongs to. */

export { toStorageUserId } from '@/stores/session';

export interface OwnedRecord {
  /** A user's id or "guest"; empty in some old records. */
  readonly storageUserId?: string | null;
}

/** What guests left on this device is there for everybody. `owner` comes from `toStorageUserId`. */
export const isVisibleToOwner = ({ storageUserId }: OwnedRecord, owner: string): boolean =>
  !storageUserId || storageUserId === 'guest' || storageUserId === owner;

/** What guests left keeps its name for everybody. True for records that aren't the page's own, too. */
export const mayRename = ({ storageUserId }: OwnedRecord, owner: string): boolean =>
  !storageUserId || storageUserId === owner;

// Says beside the images whose they are. Only the database knows the owner of each; when it has lost that, this tells
// whether all are of one.
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { Connection } from './database';

const SEVERAL = 'several';

const getNotePath = (folder: string) => `${folder}-owner`;

/** Null when no image has come in since an earlier version. A full disk leaves an empty file. */
function readNote(folder: string): string | null {
  const path = getNotePath(folder);
  return existsSync(path) ? readFileSync(path, 'utf8') || null : null;
}

const listOwners = (db: Connection): string[] =>
  db.prepare<[], string>('SELECT DISTINCT namespace FROM materials').pluck().all();

/** Null when it isn't certain. */
export function findOnlyOwner(db: Connection, folder: string): string | null {
  const [owner = null, ...others] = new Set([readNote(folder) ?? [], listOwners(db)].flat());
  return others.length > 0 || owner === SEVERAL ? null : owner;
}

/** Before an image gets its record. */
export function noteOwner(db: Connection, folder: string, owner: StorageNamespace): void {
  const note = readNote(folder);
  if (note === owner || note === SEVERAL) return;
  const others = note === null ? listOwners(db).filter((known) => known !== owner) : [note];
  writeFileSync(getNotePath(folder), others.length > 0 ? SEVERAL : owner);
}

export function forgetNotedOwner(folder: string, owner: StorageNamespace): void {
  if (readNote(folder) === owner) rmSync(getNotePath(folder));
}

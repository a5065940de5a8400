// Locks between processes, on database files that stay empty: the system frees them when their holder dies.
import { truncateSync } from 'node:fs';
import Database from 'better-sqlite3';

export interface FileLock {
  close(): void;
}

const DAMAGES = ['SQLITE_NOTADB', 'SQLITE_CORRUPT'] as const;

/** Two can never both get it. Null: another process has it, or shares it. The file is made when there is none. */
export function tryLock(file: string): FileLock | null {
  try {
    return lock(file);
  } catch (error) {
    if (error instanceof Error) error.message += `: ${file}`; // the user may have to give themselves access to it
    throw error;
  }
}

function lock(file: string): FileLock | null {
  const database = new Database(file, { timeout: 0 });
  try {
    database.exec('BEGIN EXCLUSIVE');
    return database;
  } catch (error) {
    database.close();
    const code = error instanceof Database.SqliteError ? error.code : '';
    if (code.startsWith('SQLITE_BUSY')) return null;
    if (!DAMAGES.some((damage) => code.startsWith(damage))) throw error;
    // Nothing is ever written to it, so whatever is in there came from elsewhere. Deleted, it would let in two at once:
    // one on the old file, one on the new.
    truncateSync(file);
    return lock(file);
  }
}

/** Any number of processes can share it, also those that may only read the file, which must be there. */
export function shareLock(file: string): FileLock {
  const database = new Database(file, { timeout: 0, readonly: true });
  database.exec('BEGIN');
  database.prepare('SELECT 1 FROM sqlite_master').get(); // takes the lock
  return database;
}

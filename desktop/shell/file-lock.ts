// Locks between processes, held on empty SQLite databases. The system releases them when their holder dies.
import { truncateSync } from 'node:fs';
import Database from 'better-sqlite3';

export interface FileLock {
  close(): void;
}

const CORRUPTION_CODES = ['SQLITE_NOTADB', 'SQLITE_CORRUPT'] as const;

/** Takes an exclusive lock, and creates the file if needed. Returns null while another process holds or shares it. */
export function tryLock(file: string): FileLock | null {
  try {
    return lock(file);
  } catch (error) {
    if (error instanceof Error) error.message += `: ${file}`; // the user may have to change its permissions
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
    if (!CORRUPTION_CODES.some((corruptionCode) => code.startsWith(corruptionCode))) throw error;
    // We never write to the file, so its content is foreign. It is emptied rather than deleted, or two processes could
    // hold the lock at once: one on the old file, one on the new.
    truncateSync(file);
    return lock(file);
  }
}

/** Takes a shared lock, which any number of processes can hold, even with read-only access. The file must exist. */
export function shareLock(file: string): FileLock {
  const database = new Database(file, { timeout: 0, readonly: true });
  database.exec('BEGIN');
  database.prepare('SELECT 1 FROM sqlite_master').get(); // takes the lock
  return database;
}

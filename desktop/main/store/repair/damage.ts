import Database from 'better-sqlite3';
import type { Connection } from '../database';

class DatabaseDamage extends Error {}

/** Bad sectors come as failures to read. */
const DAMAGE_CODES = /^SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|CORRUPTFS)$)/;
/** Of a format that no SQLite writes. It comes with the code of a wrong statement. */
const UNKNOWN_FORMAT = 'unsupported file format';

export const isDamage = (error: unknown): boolean =>
  error instanceof DatabaseDamage ||
  (error instanceof Database.SqliteError && (DAMAGE_CODES.test(error.code) || error.message === UNKNOWN_FORMAT));

/** Reads the whole file: about a second for each gigabyte. */
export function assertSound(db: Connection): void {
  const finding = db.pragma('quick_check(1)', { simple: true });
  if (finding !== 'ok') throw new DatabaseDamage(`The database is damaged: ${finding}`);
}

/** For statements that fit every sound database: a damaged one may lack the tables or columns that they name. */
export function assertFits(run: () => void): void {
  try {
    run();
  } catch (error) {
    const isUnfit = error instanceof Database.SqliteError && error.code === 'SQLITE_ERROR';
    throw isUnfit ? new DatabaseDamage(`The database is damaged: ${error.message}`) : error;
  }
}

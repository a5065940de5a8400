import Database from 'better-sqlite3';
import type { Connection } from '../database';

class DatabaseDamage extends Error {}

/** Includes read errors, which are how bad sectors appear. */
const DAMAGE_CODES = /^SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|CORRUPTFS)$)/;
/** The message for a damaged file header. Its error code is the same as for an invalid statement. */
const UNKNOWN_FORMAT = 'unsupported file format';

export const isDamage = (error: unknown): boolean =>
  error instanceof DatabaseDamage ||
  (error instanceof Database.SqliteError && (DAMAGE_CODES.test(error.code) || error.message === UNKNOWN_FORMAT));

/** Reads the whole file, which takes about a second per gigabyte. */
export function assertIntact(db: Connection): void {
  const finding = db.pragma('quick_check(1)', { simple: true });
  if (finding !== 'ok') throw new DatabaseDamage(`The database is damaged: ${finding}`);
}

/** Runs statements that are valid for every sound database: if one fails, tables or columns are missing. */
export function assertSchemaFits(run: () => void): void {
  try {
    run();
  } catch (error) {
    const isUnfit = error instanceof Database.SqliteError && error.code === 'SQLITE_ERROR';
    throw isUnfit ? new DatabaseDamage(`The database is damaged: ${error.message}`) : error;
  }
}

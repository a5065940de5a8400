// Tells a database that has lost its last changes. SQLite takes one without its journal, or an earlier one from a backup,
// for all there is. But its safety copy knows that there was more.
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import Database from 'better-sqlite3';
import type { Connection } from '../database';
import { Settings } from '../settings';
import { parseStored } from '../stored-json';
import { assertSound, isDamage } from './damage';

/** How often a database was copied. Another one, as of another computer, counts for itself. */
interface CopyCount {
  readonly database: string;
  readonly copies: number;
}

const KEY = 'database_copies';

const readCount = (db: Connection): CopyCount | null => parseStored(new Settings(db).get(KEY));

/** Right before each copy, which then has the same number. */
export function countCopy(db: Connection): void {
  const { database, copies } = readCount(db) ?? { database: randomUUID(), copies: 0 };
  const count: CopyCount = { database, copies: copies + 1 };
  new Settings(db).set(KEY, JSON.stringify(count));
}

/** False also when one of them can't be read. */
export function isOlderThanCopy(path: string, copyPath: string): boolean {
  if (!existsSync(path) || !existsSync(copyPath)) return false;
  try {
    const copied = inspect(copyPath, readCount);
    if (!copied) return false;
    const own = inspect(path, readCountIfAny);
    if (own && (own.database !== copied.database || own.copies >= copied.copies)) return false;
    inspect(copyPath, assertSound);
    return true;
  } catch {
    return false;
  }
}

/** Without its journal, a young database hasn't even tables. */
function readCountIfAny(db: Connection): CopyCount | null {
  try {
    return readCount(db);
  } catch (error) {
    if (isDamage(error)) throw error;
    return null;
  }
}

function inspect<T>(path: string, look: (db: Connection) => T): T {
  const db = new Database(path, { readonly: true });
  try {
    return look(db);
  } finally {
    db.close();
  }
}

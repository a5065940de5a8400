// Tells a database that has lost its last changes. SQLite takes one without its journal, or an earlier one from a backup,
// for all there is. But its safety copy knows that there was more.
import { existsSync } from 'node:fs';
import Database from 'better-sqlite3';
import type { Connection } from '../database';
import { Settings } from '../settings';
import { assertSound } from './damage';

interface CopyCount {
  /** Its first token, which every database has from its first start on. One of another computer has another. */
  readonly database: string | undefined;
  /** How often it was copied. Earlier versions didn't count. */
  readonly copies: number;
}

const KEY = 'database_copy_count';

function readCount(db: Connection): CopyCount {
  const firstToken = db.prepare<[], string>('SELECT id FROM local_mcp_tokens ORDER BY created_at, id LIMIT 1').pluck();
  return { database: firstToken.get(), copies: Number(new Settings(db).get(KEY)) };
}

/** Right before each copy, which then has the same number. */
export function countCopy(db: Connection): void {
  new Settings(db).set(KEY, `${readCount(db).copies + 1}`);
}

/** False also when one of them can't be read. */
export function isOlderThanCopy(path: string, copyPath: string): boolean {
  if (!existsSync(path) || !existsSync(copyPath)) return false;
  try {
    const copied = inspect(copyPath, readCount);
    if (copied.copies === 0) return false;
    const own = inspect(path, readCount);
    if (own.database !== copied.database || own.copies >= copied.copies) return false;
    inspect(copyPath, assertSound);
    return true;
  } catch {
    return false;
  }
}

/** Without its journal, a young database hasn't even tables. */
export function isBlank(path: string): boolean {
  try {
    return inspect(path, (db) => !db.prepare('SELECT 1 FROM sqlite_master').get());
  } catch {
    return false;
  }
}

function inspect<T>(path: string, look: (db: Connection) => T): T {
  const db = new Database(path, { readonly: true });
  try {
    // Else nothing at all can be read of a file that was cut off.
    db.unsafeMode().pragma('writable_schema = ON');
    return look(db);
  } finally {
    db.close();
  }
}

// Tells a database that has lost its last changes. SQLite takes one without its journal, or an earlier one from a backup,
// for all there is. But its safety copy knows that there was more, and so do later images, or a database that nobody has
// closed.
import { existsSync, readdirSync, statSync } from 'node:fs';
import Database from 'better-sqlite3';
import { listUnnamedAssets } from '../asset-upkeep';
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
    const own = inspect(path, readCount);
    const isEarlier = own.database === copied.database && own.copies < copied.copies;
    if (!isEarlier && own.database !== undefined) return false; // without a token it knows nothing yet
    inspect(copyPath, assertSound);
    return true;
  } catch {
    return false;
  }
}

const OPEN_KEY = 'database_open';

const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0;

/** Writes it into the database's own file, so that it stays when the journal gets lost. */
export function markOpen(db: Connection): void {
  new Settings(db).set(OPEN_KEY, 'true');
  db.pragma('wal_checkpoint(PASSIVE)');
}

/** Right before it is closed. */
export function markClosed(db: Connection): void {
  db.pragma('wal_checkpoint(PASSIVE)'); // what comes next needs no room of its own then: the disk may be full
  new Settings(db).set(OPEN_KEY, 'false');
}

/** Whoever was killed has left one. An empty one is as good as none: a mere look at the database makes it. */
export function lacksJournal(path: string): boolean {
  if (!existsSync(path) || sizeOf(`${path}-wal`) > 0) return false;
  try {
    return inspect(path, (db) => new Settings(db).get(OPEN_KEY) === 'true');
  } catch {
    return false;
  }
}

/** An import that was killed leaves an image, too, but soon after the last change. */
const LONGEST_IMPORT_MS = 2000;

/**
 * True when images came after its last change: its journal has lost the end, or it is from a backup and they aren't. They
 * would pass for leftovers of deleted ones.
 */
export function isOlderThanImages(path: string, assetsPath: string): boolean {
  if (!existsSync(path) || !existsSync(assetsPath)) return false;
  try {
    return inspect(path, (db) => {
      const lastChange = db.prepare<[], number>(LAST_CHANGE).pluck().get() ?? 0;
      const isLater = (file: string) => statSync(file).mtimeMs > lastChange + LONGEST_IMPORT_MS;
      return listUnnamedAssets(db, assetsPath, new Set(readdirSync(assetsPath))).some(isLater);
    });
  } catch {
    return false;
  }
}

/** Each start and each end is one, too. */
const LAST_CHANGE = `
  SELECT max(updated_at) FROM (SELECT updated_at FROM settings UNION ALL SELECT updated_at FROM materials)`;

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

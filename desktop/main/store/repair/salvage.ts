// Copies everything that is still readable from a damaged database.
import Database from 'better-sqlite3';
import { atomically, type Connection } from '../database';
import { isDamage } from './damage';

type Row = Readonly<Record<string, unknown>>;

const MAX_STEP = 2 ** 40;
const ROW_ID = 'salvaged_row_id';

class IncompleteTable extends Error {}

/**
 * Replaces the tables of `db` that are completely readable in the damaged file, and adds readable rows to the others.
 */
export function salvageRows(damagedPath: string, db: Connection): void {
  const damaged = openDamaged(damagedPath);
  if (!damaged) return;
  const tables = db
    .prepare<[], string>("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'")
    .pluck();
  try {
    for (const table of tables.all()) salvageTable(damaged, db, table);
  } finally {
    damaged.close();
  }
}

function openDamaged(path: string): Connection | null {
  try {
    const damaged = new Database(path, { readonly: true, fileMustExist: true });
    // Without this, nothing can be read from a truncated file.
    damaged.unsafeMode().pragma('writable_schema = ON');
    return damaged;
  } catch {
    return null; // the file is missing, or isn't recognisable as a database
  }
}

function salvageTable(damaged: Connection, db: Connection, table: string): void {
  const select = prepareSelect(damaged, table);
  if (!select) return;
  const known = db.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table);
  const columns = select.columns().flatMap(({ name }) => (known.includes(name) ? name : []));
  const insert = db.prepare<Row>(
    `INSERT OR REPLACE INTO ${table} (${columns}) VALUES (${columns.map((name) => `@${name}`)})`,
  );
  const copyRows = () => {
    let isWhole = true;
    const isRead = readRows(select, (row) => {
      if (!runUnlessInvalid(insert, row)) isWhole = false; // every row is invalid if the name of a column is damaged
    });
    return isRead && isWhole;
  };
  try {
    atomically(db, () => {
      db.exec(`DELETE FROM ${table}`);
      if (!copyRows()) throw new IncompleteTable();
    });
  } catch (error) {
    if (!(error instanceof IncompleteTable)) throw error;
    atomically(db, copyRows);
  }
}

function prepareSelect(damaged: Connection, table: string): RowsAfter | null {
  try {
    return damaged.prepare(`SELECT rowid AS ${ROW_ID}, * FROM ${table} WHERE rowid > ? ORDER BY rowid`);
  } catch {
    return null; // the list of tables is damaged
  }
}

type RowsAfter = Database.Statement<[number], Row>;

/** Returns false when some rows could not be read. */
function readRows(select: RowsAfter, onRow: (row: Row) => void): boolean {
  let isWhole = true;
  for (let last: number | null = 0; last !== null; ) {
    try {
      for (const row of select.iterate(last)) {
        onRow(row);
        last = Math.max(last, Number(row[ROW_ID])); // damaged pages have rows with id 0: the loop would never end
      }
      return isWhole;
    } catch (error) {
      if (!isDamage(error)) throw error;
      isWhole = false;
      last = skipGap(select, last);
    }
  }
  return false;
}

/** Damage affects single pages, so later rows may be intact. Returns the id before the next readable row, or null. */
function skipGap(select: RowsAfter, last: number): number | null {
  let step = 1;
  while (!canReadAfter(select, last + step)) {
    step *= 2;
    if (step > MAX_STEP) return null;
  }
  let unreadable = last + Math.floor(step / 2);
  let readable = last + step;
  while (readable - unreadable > 1) {
    const middle = Math.floor((unreadable + readable) / 2);
    if (canReadAfter(select, middle)) readable = middle;
    else unreadable = middle;
  }
  return readable;
}

function canReadAfter(select: RowsAfter, rowId: number): boolean {
  try {
    select.get(rowId);
    return true;
  } catch (error) {
    if (!isDamage(error)) throw error;
    return false;
  }
}

function runUnlessInvalid(insert: Database.Statement<Row>, row: Row): boolean {
  try {
    insert.run(row);
    return true;
  } catch (error) {
    const isInvalid = error instanceof Database.SqliteError && /^SQLITE_(CONSTRAINT|MISMATCH)/.test(error.code);
    if (!isInvalid) throw error;
    return false;
  }
}

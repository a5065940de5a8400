import { closeSync, existsSync, mkdirSync, openSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';

export type Connection = Database.Database;

/** Opens or creates the database, readable by its owner only: SQLite gives its journal files the same mode. */
export function openDatabase(path: string): Connection {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  if (!existsSync(path)) closeSync(openSync(path, 'a', 0o600));
  const db = new Database(path);
  try {
    // Committed changes must survive a power cut. By default, the last ones reach the disk only at a checkpoint.
    db.pragma('synchronous = FULL');
    // Deleted secrets and images must not stay readable in the file.
    db.pragma('secure_delete = ON');
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Prepares statements at their first use, when the tables exist, and then reuses them. */
export function prepareOnce<Statements>(prepare: () => Statements): () => Statements {
  let statements: Statements | undefined;
  return () => {
    statements ??= prepare();
    return statements;
  };
}

/** Caps the number of listed records: a list of everything would block the host. */
export const clampLimit = (limit: number): number => Math.min(500, Math.max(1, Math.floor(limit) || 1));

/** Runs the step as one transaction. It waits for other writers before its first read, not halfway through. */
export const atomically = <T>(db: Connection, step: () => T): T => db.transaction(step).immediate();

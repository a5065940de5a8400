import { closeSync, existsSync, mkdirSync, openSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';

export type Connection = Database.Database;

/** Opens the file, made when absent, for its owner's eyes only: SQLite gives its journal files the same mode. */
export function openDatabase(path: string): Connection {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  if (!existsSync(path)) closeSync(openSync(path, 'a', 0o600));
  const db = new Database(path);
  try {
    // What was answered as done survives a power cut too. The default leaves the last changes to the next checkpoint.
    db.pragma('synchronous = FULL');
    // Deleted secrets and images don't stay readable in the file.
    db.pragma('secure_delete = ON');
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Statements are prepared at their first use, when the tables exist, and then kept. */
export function prepareOnce<Statements>(prepare: () => Statements): () => Statements {
  let statements: Statements | undefined;
  return () => {
    statements ??= prepare();
    return statements;
  };
}

/** A page asks for what it can show; a list of everything would hold up the host. */
export const clampLimit = (limit: number): number => Math.min(500, Math.max(1, Math.floor(limit) || 1));

/** All of the step's writes, or none. It waits for another writer before it reads, not in the middle. */
export const atomically = <T>(db: Connection, step: () => T): T => db.transaction(step).immediate();

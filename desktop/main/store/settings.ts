import { now } from '../storage-helpers';
import { type Connection, prepareOnce } from './database';

/** Settings of the whole installation, as text by key. */
export class Settings {
  readonly #sql;

  constructor(db: Connection) {
    this.#sql = prepareOnce(() => ({
      get: db.prepare<[string], { value: string }>('SELECT value FROM settings WHERE key = ?'),
      set: db.prepare<[string, string, number]>(`
        INSERT INTO settings (key, value, updated_at) VALUES (?, ?, ?)
        ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at
        WHERE value <> excluded.value`),
      delete: db.prepare<[string]>('DELETE FROM settings WHERE key = ?'),
      deleteAll: db.prepare<[string]>('DELETE FROM settings WHERE key GLOB ?'),
    }));
  }

  get(key: string): string | null {
    return this.#sql().get.get(key)?.value ?? null;
  }

  /** Writes nothing when the value is unchanged, which saves time and works on a full disk. */
  set(key: string, value: string): void {
    this.#sql().set.run(key, value, now());
  }

  delete(key: string): void {
    this.#sql().delete.run(key);
  }

  /** In the pattern, `*` stands for any text. */
  deleteAll(pattern: string): void {
    this.#sql().deleteAll.run(pattern);
  }
}

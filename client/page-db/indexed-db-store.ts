/** A database of the page itself, for pages without a host. */
import {
  type DBSchema,
  type IDBPDatabase,
  type IDBPTransaction,
  type IndexKey,
  type IndexNames,
  openDB,
  type StoreKey,
  type StoreNames,
  type StoreValue,
  unwrap,
} from 'idb';
import { hasIndexedDb, isStorageFull, StorageUnavailableError } from './storage-errors';

export interface ObjectStoreSpec {
  readonly keyPath: string;
  readonly autoIncrement: boolean;
  readonly indexes?: readonly {
    readonly name: string;
    readonly keyPath: string;
    readonly options?: IDBIndexParameters;
  }[];
}

export interface IndexedDbStoreConfig<Schema extends DBSchema> {
  readonly name: string;
  /** Must be raised with each change of `stores`. */
  readonly version: number;
  readonly stores: { readonly [Name in StoreNames<Schema> & string]: ObjectStoreSpec };
  /** Stores to be deleted, along with their records. */
  readonly deprecatedStores?: readonly string[];
}

export interface ScanOptions {
  readonly maxResults?: number;
  readonly direction?: IDBCursorDirection;
}

export interface CursorScanResult<Value> {
  readonly items: readonly Value[];
  /** The number of records that were examined. */
  readonly searchedCount: number;
  /** True when at least one more record matches. */
  readonly hasMore: boolean;
}

const MAX_RESULTS = 100;
/** Active tabs close their connection at once, but a tab that the browser has put to sleep may never do so. */
const BLOCKED_TIMEOUT_MS = 5000;

/** The database is opened with the first operation. */
export const createIndexedDbStore = <Schema extends DBSchema>(config: IndexedDbStoreConfig<Schema>) =>
  new IndexedDbStore(config);

export class IndexedDbStore<Schema extends DBSchema> {
  readonly config: IndexedDbStoreConfig<Schema>;
  dbPromise: Promise<IDBPDatabase<Schema>> | null = null;

  /** Set while the database opens. Rejects when another tab blocks that for too long. */
  #blockedTimeout: PromiseWithResolvers<never> | null = null;

  constructor(config: IndexedDbStoreConfig<Schema>) {
    this.config = config;
  }

  async getDB(): Promise<IDBPDatabase<Schema>> {
    if (!hasIndexedDb()) throw new StorageUnavailableError();
    this.dbPromise ??= this.#open();
    return this.#blockedTimeout ? Promise.race([this.dbPromise, this.#blockedTimeout.promise]) : this.dbPromise;
  }

  async add<Name extends StoreNames<Schema>>(
    store: Name,
    record: StoreValue<Schema, Name>,
  ): Promise<StoreKey<Schema, Name>> {
    return this.transaction(store, 'readwrite', (tx) => tx.objectStore(store).add(record));
  }

  async put<Name extends StoreNames<Schema>>(
    store: Name,
    record: StoreValue<Schema, Name>,
  ): Promise<StoreKey<Schema, Name>> {
    return this.transaction(store, 'readwrite', (tx) => tx.objectStore(store).put(record));
  }

  async get<Name extends StoreNames<Schema>>(
    store: Name,
    key: StoreKey<Schema, Name>,
  ): Promise<StoreValue<Schema, Name> | undefined> {
    return (await this.getDB()).get(store, key);
  }

  async getAll<Name extends StoreNames<Schema>>(
    store: Name,
    query?: StoreKey<Schema, Name> | IDBKeyRange | null,
    count?: number,
  ): Promise<StoreValue<Schema, Name>[]> {
    return (await this.getDB()).getAll(store, query, count);
  }

  async getAllFromIndex<Name extends StoreNames<Schema>, Index extends IndexNames<Schema, Name>>(
    store: Name,
    index: Index,
    query?: IndexKey<Schema, Name, Index> | IDBKeyRange | null,
    count?: number,
  ): Promise<StoreValue<Schema, Name>[]> {
    return (await this.getDB()).getAllFromIndex(store, index, query, count);
  }

  async getFromIndex<Name extends StoreNames<Schema>, Index extends IndexNames<Schema, Name>>(
    store: Name,
    index: Index,
    query: IndexKey<Schema, Name, Index> | IDBKeyRange,
  ): Promise<StoreValue<Schema, Name> | undefined> {
    return (await this.getDB()).getFromIndex(store, index, query);
  }

  async delete<Name extends StoreNames<Schema>>(store: Name, key: StoreKey<Schema, Name>): Promise<void> {
    await this.transaction(store, 'readwrite', (tx) => tx.objectStore(store).delete(key));
  }

  async clear(store: StoreNames<Schema>): Promise<void> {
    await this.transaction(store, 'readwrite', (tx) => tx.objectStore(store).clear());
  }

  async count<Name extends StoreNames<Schema>>(
    store: Name,
    query?: StoreKey<Schema, Name> | IDBKeyRange | null,
  ): Promise<number> {
    return (await this.getDB()).count(store, query);
  }

  /**
   * Resolves once everything is written; an error rolls back all changes. The callback may only await requests of this
   * transaction.
   */
  async transaction<Name extends StoreNames<Schema>, Mode extends 'readonly' | 'readwrite', Result>(
    stores: Name | Name[],
    mode: Mode,
    callback: (tx: IDBPTransaction<Schema, Name[], Mode>) => Result | Promise<Result>,
  ): Promise<Result> {
    const tx = (await this.getDB()).transaction(Array.isArray(stores) ? stores : [stores], mode);
    tx.done.catch(() => {}); // reported below
    try {
      const result = await callback(tx);
      await tx.done;
      return result;
    } catch (error) {
      abort(unwrap(tx));
      // On a full disk, the requests only report that they were aborted; `tx.error` has the cause.
      throw tx.error ?? error;
    }
  }

  /** Deletes all but the `maxCount` records with the greatest values of `field`. */
  async cleanupOldEntries<Name extends StoreNames<Schema>>(
    store: Name,
    maxCount: number,
    field: keyof StoreValue<Schema, Name>,
  ): Promise<void> {
    await this.transaction(store, 'readwrite', async (tx) => {
      const entries: { readonly key: StoreKey<Schema, Name>; readonly value: number }[] = [];
      let cursor = await tx.objectStore(store).openCursor();
      for (; cursor; cursor = await cursor.continue()) {
        entries.push({ key: cursor.primaryKey, value: Number(cursor.value[field]) || 0 });
      }
      const oldest = entries.sort((a, b) => a.value - b.value).slice(0, Math.max(0, entries.length - maxCount));
      await Promise.all(oldest.map(({ key }) => tx.objectStore(store).delete(key)));
    });
  }

  /** Finds matching records in the order of their keys, by default from the last to the first. */
  async iterateWithFilter<Name extends StoreNames<Schema>>(
    store: Name,
    filter: (record: StoreValue<Schema, Name>) => boolean,
    { maxResults = MAX_RESULTS, direction = 'prev' }: ScanOptions = {},
  ): Promise<CursorScanResult<StoreValue<Schema, Name>>> {
    return this.transaction(store, 'readonly', (tx) =>
      scan(tx.objectStore(store).openCursor(null, direction), filter, maxResults),
    );
  }

  /** Like `iterateWithFilter`, but in the order of an index, which lacks records without the indexed field. */
  async iterateIndexWithFilter<Name extends StoreNames<Schema>, Index extends IndexNames<Schema, Name>>(
    store: Name,
    index: Index,
    filter: (record: StoreValue<Schema, Name>) => boolean,
    options: ScanOptions & { readonly query?: IndexKey<Schema, Name, Index> | IDBKeyRange } = {},
  ): Promise<CursorScanResult<StoreValue<Schema, Name>>> {
    const { maxResults = MAX_RESULTS, direction = 'prev', query } = options;
    return this.transaction(store, 'readonly', (tx) =>
      scan(tx.objectStore(store).index(index).openCursor(query, direction), filter, maxResults),
    );
  }

  async #open(): Promise<IDBPDatabase<Schema>> {
    this.#blockedTimeout = Promise.withResolvers();
    this.#blockedTimeout.promise.catch(() => {}); // handled by waiting callers
    try {
      return await this.#connect(this.config.version).catch((error) => {
        // Another tab runs newer pages. This page can still use their database because upgrades only add to it.
        if (error instanceof DOMException && error.name === 'VersionError') return this.#connect();
        throw error;
      });
    } catch (error) {
      this.dbPromise = null;
      throw isStorageFull(error) ? error : new StorageUnavailableError(error);
    } finally {
      this.#blockedTimeout = null;
    }
  }

  async #connect(version?: number): Promise<IDBPDatabase<Schema>> {
    const blockedTimeout = this.#blockedTimeout;
    const db = await openDB<Schema>(this.config.name, version, {
      upgrade: (opened, _oldVersion, _newVersion, tx) => upgrade(unwrap(opened), unwrap(tx), this.config),
      blocked: (current, wanted) => {
        console.warn(
          `[IndexedDB] Database upgrade blocked. Current version: ${current}, attempting to upgrade to: ${wanted}. Close other tabs to proceed.`,
        );
        setTimeout(() => blockedTimeout?.reject(new StorageUnavailableError()), BLOCKED_TIMEOUT_MS);
      },
      blocking: (current, wanted) => {
        console.log(
          `[IndexedDB] This connection is blocking database upgrade. Current: ${current}, blocked: ${wanted}`,
        );
        this.dbPromise = null;
        db.close();
      },
      terminated: () => {
        console.error('[IndexedDB] Database connection unexpectedly terminated');
        this.dbPromise = null;
      },
    });
    return db;
  }
}

/** Changes a record in one transaction, so that no other change is lost. Resolves to false if nothing changed. */
export async function updateRecord<Schema extends DBSchema, Name extends StoreNames<Schema>>(
  database: IndexedDbStore<Schema>,
  store: Name,
  key: StoreKey<Schema, Name>,
  change: (record: StoreValue<Schema, Name>) => StoreValue<Schema, Name> | null,
): Promise<boolean> {
  return database.transaction(store, 'readwrite', async (tx) => {
    const record = await tx.objectStore(store).get(key);
    const changed = record && change(record);
    if (changed) await tx.objectStore(store).put(changed);
    return Boolean(changed);
  });
}

/** Upgrades any older version to the configured stores. Stores that aren't configured remain. */
function upgrade<Schema extends DBSchema>(
  db: IDBDatabase,
  tx: IDBTransaction,
  { stores, deprecatedStores = [] }: IndexedDbStoreConfig<Schema>,
): void {
  for (const name of deprecatedStores) {
    if (db.objectStoreNames.contains(name)) db.deleteObjectStore(name);
  }
  for (const [name, spec] of Object.entries<ObjectStoreSpec>(stores)) {
    const { keyPath, autoIncrement, indexes = [] } = spec;
    const store = db.objectStoreNames.contains(name)
      ? tx.objectStore(name)
      : db.createObjectStore(name, { keyPath, autoIncrement });
    for (const index of indexes) {
      if (!store.indexNames.contains(index.name)) store.createIndex(index.name, index.keyPath, index.options);
    }
  }
}

interface ValueCursor<Value> {
  readonly value: Value;
  continue(): Promise<ValueCursor<Value> | null>;
}

async function scan<Value>(
  opening: Promise<ValueCursor<Value> | null>,
  filter: (record: Value) => boolean,
  maxResults: number,
): Promise<CursorScanResult<Value>> {
  const items: Value[] = [];
  let searchedCount = 0;
  for (let cursor = await opening; cursor; cursor = await cursor.continue()) {
    searchedCount += 1;
    if (!filter(cursor.value)) continue;
    if (items.length >= maxResults) return { items, searchedCount, hasMore: true };
    items.push(cursor.value);
  }
  return { items, searchedCount, hasMore: false };
}

function abort(tx: IDBTransaction): void {
  try {
    tx.abort();
  } catch {
    // The transaction has already ended.
  }
}

// Two stores of the same database simulate two tabs because each has its own connection.
import type {} from '@vitest/browser-playwright'; // the types of `cdp`
import { type DBSchema, deleteDB, openDB } from 'idb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { createIndexedDbStore, type IndexedDbStore, updateRecord } from './indexed-db-store';
import { isStorageFull } from './storage-errors';

interface Moon {
  readonly id: string;
  readonly size?: number;
  readonly bytes?: Uint8Array;
}

interface Schema extends DBSchema {
  readonly moons: { readonly key: string; readonly value: Moon; readonly indexes: { readonly size: number } };
  readonly rings: { readonly key: string; readonly value: Moon };
}

const NAME = 'glimbra-store-test';
const UNAVAILABLE = 'IndexedDB is not available in this environment';

const openStore = (version = 2) =>
  createIndexedDbStore<Schema>({
    name: NAME,
    version,
    stores: {
      moons: { keyPath: 'id', autoIncrement: false, indexes: [{ name: 'size', keyPath: 'size' }] },
      rings: { keyPath: 'id', autoIncrement: false },
    },
    deprecatedStores: ['craters'],
  });

let store: IndexedDbStore<Schema>;
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await deleteDB(NAME);
  store = openStore();
});
afterEach(async () => {
  await deleteDB(NAME);
  vi.restoreAllMocks();
});

test('upgrades an older version and keeps its records', async () => {
  const old = await openDB(NAME, 1, {
    upgrade(db) {
      db.createObjectStore('moons', { keyPath: 'id' });
      db.createObjectStore('craters');
      db.createObjectStore('comets');
    },
  });
  await old.put('moons', { id: 'io', size: 4 });
  old.close();
  expect(await store.getAllFromIndex('moons', 'size', 4)).toEqual([{ id: 'io', size: 4 }]);
  expect([...(await store.getDB()).objectStoreNames]).toEqual(['comets', 'moons', 'rings']);
});

test('makes way for an upgrade by another tab, and continues with the newer database', async () => {
  await store.put('moons', { id: 'io' });
  const newer = openStore(3);
  await newer.put('rings', { id: 'new' });
  expect((await newer.getDB()).version).toBe(3);
  await store.put('moons', { id: 'europa' });
  expect(await newer.count('moons')).toBe(2);
  expect(console.log).toHaveBeenCalledWith(expect.stringContaining('is blocking database upgrade'));
});

test('waits for a tab that blocks the upgrade', async () => {
  const stubborn = await openDB(NAME, 1);
  const reading = store.getAll('moons');
  await vi.waitFor(() =>
    expect(console.warn).toHaveBeenCalledWith(
      '[IndexedDB] Database upgrade blocked. Current version: 1, attempting to upgrade to: 2. Close other tabs to proceed.',
    ),
  );
  stubborn.close();
  expect(await reading).toEqual([]);
});

test('reports missing storage while a tab keeps blocking the upgrade, and recovers afterwards', async () => {
  const stubborn = await openDB(NAME, 1);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const refused = expect(store.getAll('moons')).rejects.toThrow(UNAVAILABLE);
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalled());
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  await refused;
  await expect(store.count('moons')).rejects.toThrow(UNAVAILABLE);
  stubborn.close();
  await expect.poll(() => store.count('moons').catch(() => null)).toBe(0);
});

test('opens the database once for simultaneous calls, and again after a failure', async () => {
  const open = vi.spyOn(indexedDB, 'open');
  open.mockImplementationOnce(() => {
    throw new DOMException('Refused', 'SecurityError');
  });
  await expect(store.count('moons')).rejects.toThrow(UNAVAILABLE);
  expect(await Promise.all([store.count('moons'), store.count('rings')])).toEqual([0, 0]);
  expect(open).toHaveBeenCalledTimes(2);
});

test('distinguishes a full disk from other failures, and rolls back the failed transaction', async () => {
  const { origin } = location;
  await store.put('moons', { id: 'io' });
  // Without this, the browser keeps using the free space that it determined before.
  await cdp().send('Storage.clearDataForOrigin', { origin, storageTypes: 'indexeddb' });
  await cdp().send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1000 });
  try {
    const bytes = crypto.getRandomValues(new Uint8Array(60_000));
    const adding = store.transaction('moons', 'readwrite', async (tx) => {
      await tx.objectStore('moons').delete('io');
      for (let index = 0; index < 50; index++) void tx.objectStore('moons').put({ id: `moon-${index}`, bytes });
    });
    const full = await adding.catch((error) => error);
    expect([full?.name, isStorageFull(full)]).toEqual(['QuotaExceededError', true]);
  } finally {
    await cdp().send('Storage.overrideQuotaForOrigin', { origin });
  }
  await store.put('moons', { id: 'io' });
  const twice = await store.add('moons', { id: 'io' }).catch((error) => error);
  expect([twice.name, isStorageFull(twice)]).toEqual(['ConstraintError', false]);
  expect(await store.getAll('moons')).toEqual([{ id: 'io' }]);
});

test('loses no update when two tabs write at the same time', async () => {
  await store.put('moons', { id: 'io', size: 0 });
  const other = openStore();
  const grow = (tab: IndexedDbStore<Schema>) =>
    updateRecord(tab, 'moons', 'io', (moon) => ({ ...moon, size: (moon.size ?? 0) + 1 }));
  await Promise.all([grow(store), grow(other), grow(store), updateRecord(store, 'moons', 'none', () => ({ id: 'x' }))]);
  expect(await store.getAll('moons')).toEqual([{ id: 'io', size: 3 }]);
});

test('scans in either order up to a limit, and reports whether there are more matches', async () => {
  for (const [id, size] of [
    ['a', 3],
    ['b', 1],
    ['c', 2],
    ['d', 9],
  ] as const)
    await store.put('moons', { id, size });
  await store.put('moons', { id: 'e' });
  const isSmall = ({ size = 0 }: Moon) => size < 9;
  const scans = await Promise.all([
    store.iterateIndexWithFilter('moons', 'size', isSmall, { maxResults: 2 }),
    store.iterateIndexWithFilter('moons', 'size', isSmall, { maxResults: 3 }),
    store.iterateIndexWithFilter('moons', 'size', isSmall, { direction: 'next', query: IDBKeyRange.lowerBound(2) }),
    store.iterateWithFilter('moons', isSmall, { maxResults: 1 }),
  ]);
  expect(
    scans.map(({ items, searchedCount, hasMore }) => [items.map(({ id }) => id).join(''), searchedCount, hasMore]),
  ).toEqual([
    ['ac', 4, true],
    ['acb', 4, false],
    ['ca', 3, false],
    ['e', 3, true],
  ]);
});

test('keeps the records with the greatest values of a field', async () => {
  for (const [id, size] of [
    ['a', 3],
    ['b', 1],
    ['c', 2],
  ] as const)
    await store.put('moons', { id, size });
  await store.cleanupOldEntries('moons', 5, 'size');
  await store.cleanupOldEntries('moons', 1, 'size');
  expect(await store.getAll('moons')).toEqual([{ id: 'a', size: 3 }]);
});

/** Finds records by owner without reading them, because most contain an image. */

interface OwnerIndex<Key> {
  getAllKeys(owner?: string | IDBKeyRange): Promise<Key[]>;
  count(owner?: string | IDBKeyRange): Promise<number>;
}

interface OwnedStore<Key> {
  getAllKeys(): Promise<Key[]>;
  count(): Promise<number>;
  index(name: 'storageUserId'): OwnerIndex<Key>;
}

/** Matches all records whose owner is neither empty nor absent. */
const withOwner = () => IDBKeyRange.lowerBound('', true);

/** The keys of the records that the owner may clear. Records without an owner count as the guest's. */
export async function listOwnKeys<Key>(store: OwnedStore<Key>, owner: string): Promise<readonly Key[]> {
  const owners = store.index('storageUserId');
  const own = await owners.getAllKeys(owner);
  if (owner !== 'guest') return own;
  const others = new Set(await owners.getAllKeys(withOwner()));
  return [...own, ...(await store.getAllKeys()).filter((key) => !others.has(key))];
}

/** Counts the owner's records and those of guests. */
export async function countVisible<Key>(store: OwnedStore<Key>, owner: string): Promise<number> {
  const owners = store.index('storageUserId');
  const counts = [store.count(), owners.count(withOwner()), owners.count('guest'), owners.count(owner)] as const;
  const [all, owned, guests, own] = await Promise.all(counts);
  return all - owned + guests + (owner === 'guest' ? 0 : own);
}

/** The account's copy of the preferences. An answer never outlives a newer write, nor the user it was meant for. */
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord } from '@/lib/utils/records';
import { onSessionUserChange } from '@/stores/session';

/** Texts by preference name. */
export type PreferenceMap = Readonly<Record<string, string>>;

export type PreferenceWrite =
  { readonly preferenceName: string; readonly preferenceValue: string } | { readonly preferences: PreferenceMap };

const ADDRESS = '/api/user/preferences';

/** Rises with every write and every change of user; a read that began before is worth nothing. */
let generation = 0;
let sharedRead: Promise<PreferenceMap | null> | null = null;
const pendingWrites = new Set<symbol>();
let followsUser = false;

/** Null when there is no copy, or none that can be trusted now: web storage is as good then. */
export async function readServerPreferences(): Promise<PreferenceMap | null> {
  followUser();
  if (pendingWrites.size > 0) return null;
  sharedRead ??= startRead();
  return sharedRead;
}

/** Tells whether the service took the values. */
export async function postUserPreferences(body: PreferenceWrite): Promise<boolean> {
  followUser();
  const write = Symbol('write');
  pendingWrites.add(write);
  invalidate();
  try {
    const response = await fetchJsonWithChecksum(ADDRESS, { method: 'POST', body });
    return response.ok;
  } finally {
    if (pendingWrites.delete(write)) invalidate();
  }
}

function startRead(): Promise<PreferenceMap | null> {
  const startedAt = generation;
  const read = fetchPreferences().then((preferences) => {
    if (sharedRead === read) sharedRead = null;
    return generation === startedAt ? preferences : null;
  });
  return read;
}

async function fetchPreferences(): Promise<PreferenceMap | null> {
  try {
    const response = await universalFetch(ADDRESS);
    if (response.status === 401) return null;
    if (!response.ok) throw new Error('Failed to fetch preferences');
    return readPreferenceMap(await response.json());
  } catch (error) {
    console.error('Error fetching user preferences:', error);
    return null;
  }
}

function readPreferenceMap(answer: unknown): PreferenceMap | null {
  if (!isRecord(answer) || !isRecord(answer.preferences)) return null;
  const texts = Object.entries(answer.preferences).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  );
  return Object.fromEntries(texts);
}

function invalidate(): void {
  generation += 1;
  sharedRead = null;
}

function followUser(): void {
  if (followsUser) return;
  followsUser = true;
  onSessionUserChange(() => {
    pendingWrites.clear();
    invalidate();
  });
}

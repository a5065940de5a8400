/** The account's copy of the preferences. An answer never outlives a newer write, nor the user it was meant for. */
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord } from '@/lib/utils/records';
import { getSessionUserId, onSessionUserChange } from '@/stores/session';
import { readPrivacyFlags, writePrivacyFlags } from './privacy-flags';
import {
  addUnsavedPreferences,
  keepTexts,
  readUnsavedPreferences,
  removeUnsavedPreferences,
} from './unsaved-preferences';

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

/** While this device writes, the account's copy isn't asked for. */
export const isWritingPreferences = (): boolean => pendingWrites.size > 0;

/** Tells whether the service took the values. Until it does, they are kept for the user's next visit. */
export async function postUserPreferences(body: PreferenceWrite): Promise<boolean> {
  followUser();
  const userId = getSessionUserId();
  const values = 'preferences' in body ? body.preferences : { [body.preferenceName]: body.preferenceValue };
  if (userId) addUnsavedPreferences(userId, values);
  const write = Symbol('write');
  pendingWrites.add(write);
  invalidateServerPreferences();
  try {
    const response = await fetchJsonWithChecksum(ADDRESS, { method: 'POST', body });
    if (response.ok && userId) removeUnsavedPreferences(userId, values);
    return response.ok;
  } finally {
    if (pendingWrites.delete(write)) invalidateServerPreferences();
  }
}

function startRead(): Promise<PreferenceMap | null> {
  const startedAt = generation;
  const read = fetchServerPreferences().then((preferences) => {
    if (sharedRead === read) sharedRead = null;
    return preferences && generation === startedAt ? acceptCopy(preferences) : null;
  });
  return read;
}

/** What could not be sent before comes first, and is sent now. */
function acceptCopy(ofAccount: PreferenceMap): PreferenceMap {
  const userId = getSessionUserId();
  const unsaved = userId ? readUnsavedPreferences(userId) : {};
  const preferences = { ...ofAccount, ...unsaved };
  if (userId) followPrivacyChoices(preferences);
  if (Object.keys(unsaved).length > 0) {
    postUserPreferences({ preferences: unsaved }).catch((error) =>
      console.warn('Failed to send unsaved preferences:', error),
    );
  }
  return preferences;
}

/** Or this device would go on with what another user chose, or this one before a change on another device. */
function followPrivacyChoices({ privacy_cloud_sync, privacy_analytics }: PreferenceMap): void {
  const chosen = { cloudSyncEnabled: privacy_cloud_sync !== 'false', analyticsEnabled: privacy_analytics !== 'false' };
  const { cloudSyncEnabled, analyticsEnabled } = readPrivacyFlags();
  if (chosen.cloudSyncEnabled === cloudSyncEnabled && chosen.analyticsEnabled === analyticsEnabled) return;
  try {
    writePrivacyFlags(chosen);
  } catch (error) {
    console.error('Failed to store the privacy choices:', error);
  }
}

async function fetchServerPreferences(): Promise<PreferenceMap | null> {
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
  return isRecord(answer) && isRecord(answer.preferences) ? keepTexts(answer.preferences) : null;
}

function invalidateServerPreferences(): void {
  generation += 1;
  sharedRead = null;
}

function followUser(): void {
  if (followsUser) return;
  followsUser = true;
  onSessionUserChange((userId) => {
    pendingWrites.clear();
    invalidateServerPreferences();
    if (userId) void readServerPreferences(); // for the privacy choices
  });
}

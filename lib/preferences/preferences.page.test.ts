import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { isAnalyticsAllowed, isCloudSyncAllowed, readKnownChoices } from './privacy-flags';
import { isCloudCopyAllowed } from './server-preferences';
import {
  getUserPreference,
  getUserPreferences,
  savePrivacyChoices,
  setUserPreference,
  setUserPreferences,
} from './user-preferences';

const readSide = (useServer = true) => getUserPreference('style_editor_position', 'right', useServer);

const install = (response: RemoteApiResponse | ((request: RemoteApiRequest) => Promise<RemoteApiResponse>)) => {
  const host = installFakeBridge({ 'app.getStatus': sampleStatus({ userId: 'ada' }), 'api.request': response });
  return { methods: () => host.calls('api.request').map(([{ method }]) => method) };
};

/** Responds to GETs when the test calls `respondToRead`, and to POSTs immediately. */
function installSlowReads(body: unknown) {
  const read = Promise.withResolvers<void>();
  const host = install(async ({ method }) => {
    if (method === 'GET') await read.promise;
    return sampleResponse(body);
  });
  return { ...host, respondToRead: read.resolve };
}

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

test('shares one request between two readers, and copies the values of the account to this device', async () => {
  const service = install(sampleResponse({ preferences: { style_editor_position: 'left' } }));
  expect(await Promise.all([readSide(), readSide()])).toEqual(['left', 'left']);
  expect(service.methods()).toEqual(['GET']);
  expect(await readSide(false)).toBe('left');
});

test('replaces a value that the account lacks with the one on this device, or with the default when several are read', async () => {
  install(sampleResponse({ preferences: { privacy_cloud_sync: 'false' } }));
  localStorage.setItem('privacy_analytics', 'false');
  localStorage.setItem('style_editor_position', '');
  expect(await readSide()).toBe('');
  const names = ['privacy_cloud_sync', 'privacy_analytics', 'theme'] as const;
  const defaults = { privacy_cloud_sync: 'true', privacy_analytics: 'true' };
  expect(await getUserPreferences(names, defaults, true)).toEqual({
    privacy_cloud_sync: 'false',
    privacy_analytics: 'true',
    theme: '',
  });
  expect(await getUserPreferences(names, defaults, false)).toMatchObject({ privacy_analytics: 'false' });
});

test('does not overwrite a value that was written while the account was being read', async () => {
  const service = installSlowReads({ preferences: { style_editor_position: 'left' } });
  const reading = readSide();
  await vi.waitFor(() => expect(service.methods()).toEqual(['GET']));
  expect(await setUserPreference('style_editor_position', 'right', true)).toBe(true);
  service.respondToRead();
  expect(await reading).toBe('right');
  expect(localStorage.getItem('style_editor_position')).toBe('right');
});

test('does not read the account while a value is being written', async () => {
  const write = Promise.withResolvers<RemoteApiResponse>();
  const service = install(() => write.promise);
  const writing = setUserPreference('style_editor_position', 'left', true);
  expect(await readSide()).toBe('left');
  write.resolve(sampleResponse(''));
  await writing;
  expect(service.methods()).toEqual(['POST']);
});

test('drops a response for the previous user', async () => {
  const service = installSlowReads({ preferences: { style_editor_position: 'left' } });
  const reading = readSide();
  await vi.waitFor(() => expect(service.methods()).toEqual(['GET']));
  useSessionStore.getState().setSession(sampleSession(crypto.randomUUID()));
  service.respondToRead();
  expect(await reading).toBe('right');
  expect(await readSide()).toBe('left');
});

test("moves a guest's app name to the first account, and hides it from all other users", async () => {
  install(sampleResponse({ preferences: {} }));
  const readNameOf = (userId: string | null) => {
    useSessionStore.getState().setSession(userId ? sampleSession(userId) : null);
    return getUserPreference('react_native_ios_app_name', '', userId !== null);
  };
  await readNameOf(null);
  await setUserPreference('react_native_ios_app_name', 'SecretBankApp', false);
  const names = [];
  for (const user of ['ada', 'bob', null, 'ada']) names.push(await readNameOf(user));
  expect(names).toEqual(['SecretBankApp', '', '', 'SecretBankApp']);

  localStorage.setItem('react_native_ios_app_name', 'NextApp'); // where earlier versions stored it for all users
  install(sampleResponse({ preferences: { react_native_ios_app_name: 'NextApp' } }));
  expect([await readNameOf('eve'), await readNameOf(null)]).toEqual(['NextApp', '']);
});

test('keeps values that the service rejects on this device, and reports the failure', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  install(sampleResponse('', 401));
  expect(await readSide()).toBe('right');
  expect(log).not.toHaveBeenCalled();
  expect(await setUserPreferences({ privacy_cloud_sync: 'false' }, true)).toBe(false);
  expect(log).toHaveBeenCalledWith('Failed to sync preferences to server');
  expect(localStorage.getItem('privacy_cloud_sync')).toBe('false');
});

test('applies the privacy choices of an account from the sign-in on', async () => {
  localStorage.setItem('privacy-cloud-sync', 'false');
  let preferences: object = { privacy_analytics: 'false' };
  install(async () => sampleResponse({ preferences }));
  await readSide();
  const signIn = () => useSessionStore.getState().setSession(sampleSession(crypto.randomUUID()));
  signIn();
  await vi.waitFor(() => expect([isCloudSyncAllowed(), isAnalyticsAllowed()]).toEqual([true, false]));
  preferences = { privacy_cloud_sync: 'false' };
  signIn();
  await vi.waitFor(() => expect([isCloudSyncAllowed(), isAnalyticsAllowed()]).toEqual([false, true]));
});

test("restores a user's choices while the service is unavailable, and treats those of a new user as unknown", async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { methods } = install(sampleResponse('', 500));
  const signInAs = (userId: string) => useSessionStore.getState().setSession(sampleSession(userId));
  signInAs('eve');
  await savePrivacyChoices({ cloudSyncEnabled: false, analyticsEnabled: true }, true);
  signInAs('bob');
  expect(readKnownChoices()).toEqual({});
  expect(isCloudSyncAllowed()).toBe(true);
  await expect(isCloudCopyAllowed('user:bob')).rejects.toThrow("Failed to load the account's privacy choices");
  signInAs('eve');
  expect(readKnownChoices()).toEqual({ cloudSyncEnabled: false, analyticsEnabled: true });
  const asked = methods().length;
  expect(await isCloudCopyAllowed('user:eve')).toBe(false);
  expect(methods()).toHaveLength(asked);
});

test('applies a choice that could not be sent until the account has received it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  useSessionStore.getState().setSession(sampleSession('ada'));
  let status = 500;
  const serverPreferences = { privacy_cloud_sync: 'true' };
  const { methods } = install(async ({ method, body }) => {
    if (method === 'GET') return sampleResponse({ preferences: serverPreferences });
    if (status === 200 && body.kind === 'text') Object.assign(serverPreferences, JSON.parse(body.text).preferences);
    return sampleResponse('', status);
  });
  expect(await savePrivacyChoices({ cloudSyncEnabled: false, analyticsEnabled: true }, true)).toBe(false);
  expect(isCloudSyncAllowed()).toBe(false);

  status = 200;
  await readSide();
  expect(isCloudSyncAllowed()).toBe(false);
  await vi.waitFor(() => expect(serverPreferences.privacy_cloud_sync).toBe('false'));

  serverPreferences.privacy_cloud_sync = 'true'; // on another device
  await vi.waitFor(async () => {
    await readSide();
    expect(isCloudSyncAllowed()).toBe(true);
  });
  expect(methods().filter((method) => method === 'POST')).toHaveLength(2);
});

test('does not undo an opt-out from another device by sending an earlier opt-in late', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let status = 200;
  const serverPreferences = { privacy_cloud_sync: 'true', privacy_analytics: 'true' };
  install(async ({ method, body }) => {
    if (method === 'GET') return sampleResponse({ preferences: serverPreferences });
    if (status === 200 && body.kind === 'text') Object.assign(serverPreferences, JSON.parse(body.text).preferences);
    return sampleResponse('', status);
  });
  useSessionStore.getState().setSession(sampleSession('ida'));
  await vi.waitFor(() => expect(readKnownChoices()).toEqual({ cloudSyncEnabled: true, analyticsEnabled: true }));
  status = 500;
  expect(await savePrivacyChoices({ cloudSyncEnabled: true, analyticsEnabled: false }, true)).toBe(false);

  serverPreferences.privacy_cloud_sync = 'false'; // on another device
  status = 200;
  expect(await isCloudCopyAllowed('user:ida')).toBe(false);
  await vi.waitFor(() =>
    expect(serverPreferences).toEqual({ privacy_cloud_sync: 'false', privacy_analytics: 'false' }),
  );
});

test('sends the privacy choices to the account and applies them on this page, even if web storage is full', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  useSessionStore.getState().setSession(sampleSession('max'));
  const serverPreferences = { privacy_cloud_sync: 'true' };
  install(async ({ method, body }) => {
    if (method === 'POST' && body.kind === 'text') Object.assign(serverPreferences, JSON.parse(body.text).preferences);
    return sampleResponse({ preferences: serverPreferences });
  });
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('The quota has been exceeded.', 'QuotaExceededError');
  });
  expect(await savePrivacyChoices({ cloudSyncEnabled: false }, true)).toBe(true);
  expect([serverPreferences.privacy_cloud_sync, isCloudSyncAllowed()]).toEqual(['false', false]);
  expect(await savePrivacyChoices({ cloudSyncEnabled: false }, false)).toBe(false);
  vi.restoreAllMocks();
  await savePrivacyChoices({ cloudSyncEnabled: true }, false);
});

test('never sends a lost opt-in late, but drops the pending opt-out that it revokes', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let status = 500;
  const serverPreferences = { privacy_cloud_sync: 'false' };
  install(async ({ method, body }) => {
    if (method === 'GET') return sampleResponse({ preferences: serverPreferences });
    if (status === 200 && body.kind === 'text') Object.assign(serverPreferences, JSON.parse(body.text).preferences);
    return sampleResponse('', status);
  });
  localStorage.setItem('glimbra-unsaved-preferences:mia', '{"privacy_cloud_sync":"true"}'); // by an earlier version
  useSessionStore.getState().setSession(sampleSession('mia'));
  for (const cloudSyncEnabled of [false, true]) await savePrivacyChoices({ cloudSyncEnabled }, true);
  status = 200;
  expect(await isCloudCopyAllowed('user:mia')).toBe(false);
  expect(isCloudSyncAllowed()).toBe(false);

  serverPreferences.privacy_cloud_sync = 'true'; // on another device
  await readSide();
  expect(await isCloudCopyAllowed('user:mia')).toBe(true);
});

test.each([
  [null, true],
  ['true', true],
  ['FALSE', true],
  ['0', true],
  ['false', false],
])('whether a privacy flag stored as %s allows sync and analytics: %s', (value, isAllowed) => {
  if (value !== null) {
    localStorage.setItem('privacy-cloud-sync', value);
    localStorage.setItem('privacy-analytics', value);
  }
  expect([isCloudSyncAllowed(), isAnalyticsAllowed()]).toEqual([isAllowed, isAllowed]);
});

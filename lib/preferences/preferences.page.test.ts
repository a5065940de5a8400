import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleAnswer, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { isAnalyticsAllowed, isCloudSyncAllowed, readKnownChoices } from './privacy-flags';
import { mayCopyToCloud } from './server-preferences';
import {
  getUserPreference,
  getUserPreferences,
  savePrivacyChoices,
  setUserPreference,
  setUserPreferences,
} from './user-preferences';

const readSide = (useServer = true) => getUserPreference('style_editor_position', 'right', useServer);

const install = (answer: RemoteApiResponse | ((request: RemoteApiRequest) => Promise<RemoteApiResponse>)) => {
  const host = installFakeBridge({ 'app.getStatus': sampleStatus({ userId: 'ada' }), 'api.request': answer });
  return { methods: () => host.calls('api.request').map(([{ method }]) => method) };
};

/** GETs are answered when the test says so, POSTs at once. */
function installSlowReads(answer: unknown) {
  const read = Promise.withResolvers<void>();
  const host = install(async ({ method }) => {
    if (method === 'GET') await read.promise;
    return sampleAnswer(answer);
  });
  return { ...host, answerRead: read.resolve };
}

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

test('two readers share one request; what the account holds is copied to this device', async () => {
  const service = install(sampleAnswer({ preferences: { style_editor_position: 'left' } }));
  expect(await Promise.all([readSide(), readSide()])).toEqual(['left', 'left']);
  expect(service.methods()).toEqual(['GET']);
  expect(await readSide(false)).toBe('left');
});

test('what the account lacks comes from this device when one value is read, else from the defaults', async () => {
  install(sampleAnswer({ preferences: { privacy_cloud_sync: 'false' } }));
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

test('a value written while the account is read is not overwritten by the answer', async () => {
  const service = installSlowReads({ preferences: { style_editor_position: 'left' } });
  const reading = readSide();
  await vi.waitFor(() => expect(service.methods()).toEqual(['GET']));
  expect(await setUserPreference('style_editor_position', 'right', true)).toBe(true);
  service.answerRead();
  expect(await reading).toBe('right');
  expect(localStorage.getItem('style_editor_position')).toBe('right');
});

test('while a value is being written, nobody asks the account', async () => {
  const write = Promise.withResolvers<RemoteApiResponse>();
  const service = install(() => write.promise);
  const writing = setUserPreference('style_editor_position', 'left', true);
  expect(await readSide()).toBe('left');
  write.resolve(sampleAnswer(''));
  await writing;
  expect(service.methods()).toEqual(['POST']);
});

test('an answer for a former user is dropped', async () => {
  const service = installSlowReads({ preferences: { style_editor_position: 'left' } });
  const reading = readSide();
  await vi.waitFor(() => expect(service.methods()).toEqual(['GET']));
  useSessionStore.getState().setSession(sampleSession(crypto.randomUUID()));
  service.answerRead();
  expect(await reading).toBe('right');
  expect(await readSide()).toBe('left');
});

test('a guest’s app name goes along into the first account, and is nobody else’s from then on', async () => {
  install(sampleAnswer({ preferences: {} }));
  const readNameOf = (userId: string | null) => {
    useSessionStore.getState().setSession(userId ? sampleSession(userId) : null);
    return getUserPreference('react_native_ios_app_name', '', userId !== null);
  };
  await readNameOf(null);
  await setUserPreference('react_native_ios_app_name', 'SecretBankApp', false);
  const names = [];
  for (const user of ['ada', 'bob', null, 'ada']) names.push(await readNameOf(user));
  expect(names).toEqual(['SecretBankApp', '', '', 'SecretBankApp']);

  localStorage.setItem('react_native_ios_app_name', 'NextApp'); // where a former version kept everybody's
  install(sampleAnswer({ preferences: { react_native_ios_app_name: 'NextApp' } }));
  expect([await readNameOf('eve'), await readNameOf(null)]).toEqual(['NextApp', '']);
});

test('what the service refuses is kept on this device, and told', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  install(sampleAnswer('', 401));
  expect(await readSide()).toBe('right');
  expect(log).not.toHaveBeenCalled();
  expect(await setUserPreferences({ privacy_cloud_sync: 'false' }, true)).toBe(false);
  expect(log).toHaveBeenCalledWith('Failed to sync preferences to server');
  expect(localStorage.getItem('privacy_cloud_sync')).toBe('false');
});

test('whose account it is decides what may leave this device, from the sign-in on', async () => {
  localStorage.setItem('privacy-cloud-sync', 'false');
  let preferences: object = { privacy_analytics: 'false' };
  install(async () => sampleAnswer({ preferences }));
  await readSide();
  const signIn = () => useSessionStore.getState().setSession(sampleSession(crypto.randomUUID()));
  signIn();
  await vi.waitFor(() => expect([isCloudSyncAllowed(), isAnalyticsAllowed()]).toEqual([true, false]));
  preferences = { privacy_cloud_sync: 'false' };
  signIn();
  await vi.waitFor(() => expect([isCloudSyncAllowed(), isAnalyticsAllowed()]).toEqual([false, true]));
});

test('a user’s choices come back with them while the service is away; a stranger’s are unknown, and never sent', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { methods } = install(sampleAnswer('', 500));
  const signInAs = (userId: string) => useSessionStore.getState().setSession(sampleSession(userId));
  signInAs('eve');
  await savePrivacyChoices({ cloudSyncEnabled: false, analyticsEnabled: true }, true);
  signInAs('bob');
  expect(readKnownChoices()).toEqual({});
  expect(isCloudSyncAllowed()).toBe(true);
  await expect(mayCopyToCloud('user:bob')).rejects.toThrow('out of reach');
  signInAs('eve');
  expect(readKnownChoices()).toEqual({ cloudSyncEnabled: false, analyticsEnabled: true });
  const asked = methods().length;
  expect(await mayCopyToCloud('user:eve')).toBe(false);
  expect(methods()).toHaveLength(asked);
});

test('a choice that the account could not get holds until it has got it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  useSessionStore.getState().setSession(sampleSession('ada'));
  let status = 500;
  const ofAccount = { privacy_cloud_sync: 'true' };
  const { methods } = install(async ({ method, body }) => {
    if (method === 'GET') return sampleAnswer({ preferences: ofAccount });
    if (status === 200 && body.kind === 'text') Object.assign(ofAccount, JSON.parse(body.text).preferences);
    return sampleAnswer('', status);
  });
  expect(await savePrivacyChoices({ cloudSyncEnabled: false, analyticsEnabled: true }, true)).toBe(false);
  expect(isCloudSyncAllowed()).toBe(false);

  status = 200;
  await readSide();
  expect(isCloudSyncAllowed()).toBe(false);
  await vi.waitFor(() => expect(ofAccount.privacy_cloud_sync).toBe('false'));

  ofAccount.privacy_cloud_sync = 'true'; // on another device
  await vi.waitFor(async () => {
    await readSide();
    expect(isCloudSyncAllowed()).toBe(true);
  });
  expect(methods().filter((method) => method === 'POST')).toHaveLength(2);
});

test('what the user had allowed before doesn’t undo, as a late write, what another device forbids', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let status = 200;
  const ofAccount = { privacy_cloud_sync: 'true', privacy_analytics: 'true' };
  install(async ({ method, body }) => {
    if (method === 'GET') return sampleAnswer({ preferences: ofAccount });
    if (status === 200 && body.kind === 'text') Object.assign(ofAccount, JSON.parse(body.text).preferences);
    return sampleAnswer('', status);
  });
  useSessionStore.getState().setSession(sampleSession('ida'));
  await vi.waitFor(() => expect(readKnownChoices()).toEqual({ cloudSyncEnabled: true, analyticsEnabled: true }));
  status = 500;
  expect(await savePrivacyChoices({ cloudSyncEnabled: true, analyticsEnabled: false }, true)).toBe(false);

  ofAccount.privacy_cloud_sync = 'false'; // on another device
  status = 200;
  expect(await mayCopyToCloud('user:ida')).toBe(false);
  await vi.waitFor(() => expect(ofAccount).toEqual({ privacy_cloud_sync: 'false', privacy_analytics: 'false' }));
});

test('without room in web storage, the account still hears what may leave, and this page keeps to it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  useSessionStore.getState().setSession(sampleSession('max'));
  const ofAccount = { privacy_cloud_sync: 'true' };
  install(async ({ method, body }) => {
    if (method === 'POST' && body.kind === 'text') Object.assign(ofAccount, JSON.parse(body.text).preferences);
    return sampleAnswer({ preferences: ofAccount });
  });
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('The quota has been exceeded.', 'QuotaExceededError');
  });
  expect(await savePrivacyChoices({ cloudSyncEnabled: false }, true)).toBe(true);
  expect([ofAccount.privacy_cloud_sync, isCloudSyncAllowed()]).toEqual(['false', false]);
  expect(await savePrivacyChoices({ cloudSyncEnabled: false }, false)).toBe(false);
  vi.restoreAllMocks();
  await savePrivacyChoices({ cloudSyncEnabled: true }, false);
});

test('a permission that was lost on its way is never sent late; it takes back the prohibition that waits', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let status = 500;
  const ofAccount = { privacy_cloud_sync: 'false' };
  install(async ({ method, body }) => {
    if (method === 'GET') return sampleAnswer({ preferences: ofAccount });
    if (status === 200 && body.kind === 'text') Object.assign(ofAccount, JSON.parse(body.text).preferences);
    return sampleAnswer('', status);
  });
  localStorage.setItem('glimbra-unsaved-preferences:mia', '{"privacy_cloud_sync":"true"}'); // by a former version
  useSessionStore.getState().setSession(sampleSession('mia'));
  for (const cloudSyncEnabled of [false, true]) await savePrivacyChoices({ cloudSyncEnabled }, true);
  status = 200;
  expect(await mayCopyToCloud('user:mia')).toBe(false);
  expect(isCloudSyncAllowed()).toBe(false);

  ofAccount.privacy_cloud_sync = 'true'; // on another device
  await readSide();
  expect(await mayCopyToCloud('user:mia')).toBe(true);
});

test.each([
  [null, true],
  ['true', true],
  ['FALSE', true],
  ['0', true],
  ['false', false],
])('a privacy flag that holds %s: allowed %s', (value, isAllowed) => {
  if (value !== null) {
    localStorage.setItem('privacy-cloud-sync', value);
    localStorage.setItem('privacy-analytics', value);
  }
  expect([isCloudSyncAllowed(), isAnalyticsAllowed()]).toEqual([isAllowed, isAllowed]);
});

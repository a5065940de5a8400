import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestService } from '@/service/testing/test-service';
import type { DesktopStore } from '../store/desktop-store';
import { silenceWarnings } from '../testing/remote-api';
import { openTestStore, removeTestStores, testSecrets } from '../testing/test-store';
import { SessionRenewal } from './session-renewal';

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const REFRESH = '/api/auth/desktop/refresh-session';
const CREDENTIAL = { deviceId: 'dev_1', credential: 'user_pro.dev_1.x', expiresAt: null };

const service = await openTestService();
let store: DesktopStore;
let sessionRenewal: SessionRenewal;
const events = { onStopped: vi.fn(), onStatusChanged: vi.fn(), onRevoked: vi.fn() };

beforeEach(async () => {
  vi.stubEnv('GLIMBRA_API_BASE_URL', service.origin);
  await start();
});
afterEach(() => {
  sessionRenewal.stopAuthMaintenance();
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.clearAllMocks();
  vi.unstubAllEnvs();
  removeTestStores();
});

async function start(options: Parameters<typeof openTestStore>[1] = {}) {
  store = await openTestStore(undefined, options);
  sessionRenewal = new SessionRenewal(store, events);
  store.setSignedInUser({ id: 'user_pro', email: null, name: null });
}

const setCookie = (cookie: string) => store.mergeRemoteSetCookieHeaders([cookie], service.origin);
const countRefreshes = () => service.requests({ path: REFRESH }).length;
/** Records all timers with their delays. */
const watchTimer = () => vi.spyOn(globalThis, 'setTimeout');

it.each<[string, cookie: string | null, credentialLife: number | null, delay: number]>([
  ['lasts another week', 'session=1; Max-Age=604800', 60 * DAY, DAY],
  ['lasts another 50 minutes', 'session=1; Max-Age=3000', 60 * DAY, 20 * MINUTE],
  ['lasts another 20 minutes', 'session=1; Max-Age=1200', 60 * DAY, 5000],
  ['has no expiry time, and the credential lasts another ten days', 'session=1', 10 * DAY, 5000],
  ['has no expiry time', 'session=1', null, 360 * MINUTE],
  ['is missing', null, 60 * DAY, 5000],
])('chooses the time of the next renewal when the session %s', (_, cookie, credentialLife, delay) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  if (cookie) setCookie(cookie);
  store.setDeviceCredential({ ...CREDENTIAL, expiresAt: credentialLife && Date.now() + credentialLife });
  expect(sessionRenewal.getNextAuthRefreshDelayMs()).toBe(delay);
});

it('renews nothing for guests or without a credential', async () => {
  expect(sessionRenewal.getNextAuthRefreshDelayMs()).toBeNull();
  store.setDeviceCredential(CREDENTIAL);
  store.continueAsGuest();
  expect([sessionRenewal.getNextAuthRefreshDelayMs(), await sessionRenewal.restoreSession(), countRefreshes()]).toEqual(
    [null, false, 0],
  );
});

it('retries every five minutes while the credential cannot be read', async () => {
  silenceWarnings();
  store.setDeviceCredential(CREDENTIAL);
  const locked = () => {
    throw new Error('locked');
  };
  store = await openTestStore(store.userDataPath, { secrets: { ...testSecrets, decrypt: locked } });
  sessionRenewal = new SessionRenewal(store, events);
  expect(sessionRenewal.getNextAuthRefreshDelayMs()).toBe(5 * MINUTE);
});

it('renews the session, and waits before the next renewal even if the clock is far ahead', async () => {
  store.setDeviceCredential(CREDENTIAL);
  const deviceCredential = { ...CREDENTIAL, expiresAt: new Date(Date.now() + 60 * DAY).toISOString() };
  const headers = { 'Set-Cookie': 'glimbra_session=1; Max-Age=604800' };
  service.answerNext({ path: REFRESH, status: 200, headers, body: { deviceCredential, user: { id: 'user_pro' } } });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60 * DAY });
  const timer = watchTimer();
  expect(await Promise.all([sessionRenewal.restoreSession(), sessionRenewal.restoreSession()])).toEqual([true, true]);
  expect([countRefreshes(), store.hasRemoteSession(), sessionRenewal.getNextAuthRefreshDelayMs()]).toEqual([
    1,
    true,
    5000,
  ]);
  expect(timer.mock.calls.at(-1)?.[1]).toBe(5 * MINUTE);
  expect(events.onStatusChanged).toHaveBeenCalledOnce();
});

it.each([
  ['with', testSecrets],
  ['without', { ...testSecrets, isAvailable: () => false }],
])('retries after five minutes when the service is unavailable, %s secure storage', async (_, secrets) => {
  const warn = silenceWarnings();
  await start({ secrets });
  store.setDeviceCredential(CREDENTIAL);
  service.answerNext({ path: REFRESH, status: 0 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  sessionRenewal.startAuthMaintenance();
  vi.advanceTimersByTime(5000);
  vi.useRealTimers();
  const timer = watchTimer();
  await vi.waitFor(() => expect(timer.mock.calls.map(([, delay]) => delay)).toContain(5 * MINUTE));
  expect(warn).toHaveBeenCalledWith('Failed to refresh Desktop auth session:', expect.any(TypeError));
  expect(store.getAuthState().mode).toBe('signed-in');
});

it('drops a response that arrives after a sign-out', async () => {
  store.setDeviceCredential(CREDENTIAL);
  const renewal = sessionRenewal.restoreSession();
  sessionRenewal.stopAuthMaintenance();
  store.clearAuth();
  expect(await renewal).toBe(false);
  expect([store.hasRemoteSession(), store.getAuthState().mode]).toEqual([false, 'unknown']);
});

it.each([
  [401, 'DESKTOP device credential is invalid or expired', true],
  [403, 'Desktop device user no longer exists', true],
  [401, 'Try later', false],
  [500, 'Desktop device credential is invalid', false],
])('a refusal with status %i and the message "%s" ends the sign-in: %s', async (status, message, ends) => {
  store.setDeviceCredential(CREDENTIAL);
  service.answerNext({ path: REFRESH, status, body: { message } });
  expect(await sessionRenewal.restoreSession()).toBe(false);
  expect(events.onRevoked.mock.calls).toEqual(ends ? [[message]] : []);
});

it('stores a response completely or not at all', async () => {
  setCookie('glimbra_session=old');
  store.setDeviceCredential(CREDENTIAL);
  vi.spyOn(store, 'setSignedInUser').mockImplementation(() => {
    throw new Error('The disk is full.');
  });
  await expect(sessionRenewal.restoreSession()).rejects.toThrow('The disk is full.');
  expect(store.getRemoteCookieHeader()).toBe('glimbra_session=old');
});

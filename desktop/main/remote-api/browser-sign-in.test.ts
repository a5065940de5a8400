import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestService } from '@/service/testing/test-service';
import { createTestRemoteApi, silenceWarnings, type TestRemoteApi } from '../testing/remote-api';
import { removeTestStores } from '../testing/test-store';

const INTENT = '/api/auth/desktop/login-intent';
const STATUS = '/api/auth/desktop/login-intent-status';
const REGISTER = '/api/auth/desktop/register-device-from-intent';
const CANCEL = '/api/auth/desktop/cancel-login-intent';

const service = await openTestService();
let test: TestRemoteApi;

beforeEach(async () => {
  vi.stubEnv('GLIMBRA_API_BASE_URL', service.origin);
  silenceWarnings();
  test = await createTestRemoteApi();
});
afterEach(async () => {
  test.remoteApi.cancelBrowserSignIn('continue-as-guest');
  test.remoteApi.stopAuthMaintenance();
  await test.remoteApi.waitForPendingRemoteTasks();
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  removeTestStores();
});

const bodies = (path: string) => service.requests({ path }).map(({ body }) => body);
const auth = () => test.store.getStatus(null).auth;
const canceled = 'Desktop browser sign in was canceled';

it('opens the sign-in page of the service, and signs in the user who signs in there', async () => {
  service.signIn({ email: 'pro@glimbra.example' });
  await test.signIn();
  const url = new URL(test.openedUrls[0] ?? '');
  const { intentId } = bodies(REGISTER)[0] as { intentId: string };
  expect([url.origin, url.pathname, url.search]).toEqual([
    service.origin,
    '/desktop',
    `?desktopLoginIntent=${intentId}&authMode=signin`,
  ]);
  expect(url.hash).toMatch(/^#desktopLoginToken=[\w-]+$/);
  expect(bodies(REGISTER)).toMatchObject([
    { deviceName: expect.stringMatching(/.+ \(linux\)$/), platform: 'linux', deviceFingerprint: /^idf_/ },
  ]);
  expect(auth()).toMatchObject({
    mode: 'signed-in',
    user: { id: 'user_pro', email: 'pro@glimbra.example', name: 'Pro' },
    hasRemoteSession: true,
    hasDeviceCredential: true,
  });

  await test.remoteApi.signInWithBrowser({});
  expect(test.openedUrls).toHaveLength(1);
});

it('reopens the page of a sign-in in progress', async () => {
  const [first, second] = [vi.fn(), vi.fn()];
  const { remoteApi, openedUrls } = test;
  await Promise.all([remoteApi.signInWithBrowser({}), remoteApi.signInWithBrowser({ onComplete: first })]);
  await remoteApi.signInWithBrowser({ initialMode: 'signup', onComplete: second });
  expect(openedUrls.map((url) => url.replace(/authMode=\w+/, ''))).toEqual(
    Array(2).fill(openedUrls[0]?.replace('authMode=signin', '')),
  );
  expect(openedUrls[1]).toContain('authMode=signup');
  service.signIn();
  await vi.waitFor(() => expect(second).toHaveBeenCalled(), 5000);
  expect([bodies(REGISTER).length, first.mock.calls.length]).toEqual([1, 0]);
});

it('uses the prewarmed intent, unless it is about to expire', async () => {
  const { remoteApi } = test;
  await Promise.all([remoteApi.prewarmSignIn(), remoteApi.prewarmSignIn()]);
  await remoteApi.prewarmSignIn();
  await remoteApi.signInWithBrowser({});
  expect(bodies(INTENT)).toHaveLength(1);
  remoteApi.cancelBrowserSignIn('continue-as-guest');

  await remoteApi.prewarmSignIn();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 13 * 60_000 + 1000 });
  await remoteApi.signInWithBrowser({});
  expect(bodies(INTENT)).toHaveLength(3);
});

it('replaces an old prewarmed intent, so that the user has enough time to sign in', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await test.remoteApi.prewarmSignIn();
  vi.advanceTimersByTime(5 * 60_000);
  vi.useRealTimers();
  await test.remoteApi.signInWithBrowser({});
  expect(bodies(INTENT)).toHaveLength(2);
});

it('works with a clock that is a day off', async () => {
  const serviceTime = Date.now();
  const expiresAt = new Date(serviceTime + 15 * 60_000).toISOString();
  const headers = { Date: new Date(serviceTime).toUTCString() };
  const body = { intentId: 'i', nonce: 'n', browserToken: 'b', expiresAt };
  service.answerNext({ path: INTENT, status: 200, headers, body });
  vi.useFakeTimers({ toFake: ['Date'], now: serviceTime + 24 * 60 * 60_000 });
  service.answerNext({ path: STATUS, status: 200, body: { status: 'completed' } });
  await expect(test.signIn()).rejects.toThrow('This sign-in request is unknown or has expired.'); // from the service
  expect(bodies(REGISTER)).toHaveLength(1);
});

it('ends at once when the user continues as a guest, whatever happens in the browser', async () => {
  service.delay({ path: REGISTER, ms: 100 });
  service.signIn();
  const ended = expect(test.signIn()).rejects.toThrow(canceled);
  await vi.waitFor(() => expect(bodies(REGISTER)).toHaveLength(1));
  test.remoteApi.cancelBrowserSignIn('continue-as-guest');
  test.remoteApi.stopAuthMaintenance();
  test.store.continueAsGuest();
  await ended;
  expect([auth().mode, test.store.getDeviceCredential()]).toEqual(['guest', null]);
  expect(bodies(CANCEL)[0]).toMatchObject({ reason: 'continue-as-guest' });
});

it('can be cancelled and restarted before the service has responded', async () => {
  service.delay({ path: INTENT, ms: 60_000 });
  const opening = expect(test.signIn()).rejects.toThrow(canceled);
  await vi.waitFor(() => expect(bodies(INTENT)).toHaveLength(1));
  test.remoteApi.cancelBrowserSignIn('continue-as-guest');
  await opening;
  service.signIn();
  await test.signIn();
  expect(test.openedUrls).toHaveLength(1);
});

it('ends when the user cancels in the browser', async () => {
  service.answerNext({ path: STATUS, status: 200, body: { status: 'canceled' } });
  await expect(test.signIn()).rejects.toThrow(canceled);
});

it('succeeds when responses get lost, or a firewall limits requests', async () => {
  service.answerNext({ path: STATUS, status: 0 });
  for (const status of [502, 429]) service.answerNext({ path: STATUS, status, body: '<html>' });
  service.answerNext({ path: REGISTER, status: 429, body: '<html>' });
  service.signIn();
  await test.signIn();
  expect([bodies(STATUS).length, bodies(REGISTER).length]).toEqual([4, 2]);
});

const credential = { deviceId: 'd', credential: 'c' };
it.each<[path: string, status: number, message: string, body?: unknown]>([
  [INTENT, 503, 'Back at noon. (HTTP 503)', { message: 'Back at noon.' }],
  [INTENT, 502, 'Failed to start Desktop sign in (HTTP 502)', '<html>Bad gateway</html>'],
  [INTENT, 200, 'Desktop sign in intent response was invalid', { intentId: 'i', nonce: 5, browserToken: 'b' }],
  [INTENT, 201, 'fetch failed', ' '.repeat(2_000_000)],
  [INTENT, 0, 'fetch failed'],
  [STATUS, 404, 'Desktop login intent status check failed', {}],
  [REGISTER, 500, 'Desktop browser sign in failed', '<html>'],
  [REGISTER, 200, 'Desktop sign in response did not include a device credential', { user: { id: 1 } }],
  [REGISTER, 201, 'Desktop sign in response did not include a user', { deviceCredential: credential }],
])('when %s responds with %i, fails with "%s" and stores no sign-in', async (path, status, message, body) => {
  service.signIn();
  service.answerNext({ path, status, body, headers: { 'Set-Cookie': 'glimbra_session=half; Path=/' } });
  await expect(test.signIn()).rejects.toHaveProperty('message', message);
  expect(auth()).toMatchObject({ mode: 'unknown', hasRemoteSession: false, hasDeviceCredential: false });
});

it('accepts a numeric user id, and a user who is nested one level deeper', async () => {
  service.signIn();
  const body = { deviceCredential: credential, data: { user: { id: 7, name: 'Ada' } } };
  service.answerNext({ path: REGISTER, status: 200, body });
  await test.signIn();
  expect(auth().user).toEqual({ id: '7', email: null, name: 'Ada' });
});

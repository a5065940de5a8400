import { beforeEach, describe, expect, test } from 'vitest';
import { TestClient } from './testing/client';
import { openTestService } from './testing/test-service';

const service = await openTestService();
let client: TestClient;

beforeEach(() => {
  service.reset();
  client = new TestClient(service.origin);
});

const EMPTY_CHECKSUM = 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855';
const REVOKED = {
  status: 401,
  body: { error: 'desktop_device_revoked', message: 'This Desktop device is no longer authorized.' },
};
const refresh = () =>
  client.post('/api/auth/desktop/refresh-session', { deviceId: client.deviceId, credential: client.credential });

describe('signing in', () => {
  test('opens an intent, completes it in the browser, and registers a device with a session', async () => {
    const device = { deviceName: 'host (linux)', platform: 'linux' };
    const { body: intent } = await client.post('/api/auth/desktop/login-intent', device);
    const getStatus = () => client.post('/api/auth/desktop/login-intent-status', intent);
    const register = () =>
      client.post('/api/auth/desktop/register-device-from-intent', {
        ...intent,
        ...device,
        deviceFingerprint: 'idf_1',
      });
    expect((await getStatus()).body).toEqual({ status: 'pending' });
    expect((await register()).status).toBe(409);
    const wrongPage = { ...intent, browserToken: 'guessed', email: 'pro@glimbra.example' };
    expect((await client.post('/api/auth/desktop/complete-login-intent', wrongPage)).status).toBe(404);

    service.signIn({ email: 'free@glimbra.example' });
    expect((await getStatus()).body).toEqual({ status: 'completed' });
    const response = await register();
    expect(response.body.user).toEqual({ id: 'user_free', email: 'free@glimbra.example', name: 'Free' });
    expect(response.headers.get('set-cookie')).toMatch(
      /^glimbra_session=[\w-]+; Path=\/; HttpOnly; SameSite=Lax; Max-Age=604800$/,
    );
    expect((await register()).status).toBe(409);
    expect((await client.get('/api/credits/balance')).body).toMatchObject({ credits: 500, freeCredits: 500 });
  });

  test('can be completed in advance by a test', async () => {
    service.signIn({ email: 'empty@glimbra.example' });
    const { body: intent } = await client.post('/api/auth/desktop/login-intent', {
      deviceName: 'a',
      platform: 'linux',
    });
    expect((await client.post('/api/auth/desktop/login-intent-status', intent)).body).toEqual({ status: 'completed' });
  });

  test('survives a restart of the service', async () => {
    await client.signIn();
    service.reset();
    expect((await client.get('/api/credits/balance')).body).toEqual({
      error: 'Unauthorized',
      message: 'Please sign in.',
    });
    expect((await refresh()).body).toMatchObject({ deviceCredential: { credential: client.credential } });
    expect((await client.get('/api/credits/balance')).status).toBe(200);
  });
});

test('revoking a device ends only its session, and tells the device the reason', async () => {
  await client.signIn();
  const otherClient = new TestClient(service.origin);
  await otherClient.signIn();
  expect((await otherClient.post('/api/auth/desktop/revoke-device', { deviceId: client.deviceId })).status).toBe(200);
  const refused = await client.get('/api/subscription');
  expect(refused).toMatchObject(REVOKED);
  expect(refused.headers.get('x-glimbra-desktop-auth')).toBe('revoked');
  expect((await refresh()).body.error).toBe('Desktop device credential is invalid or expired');
  const repeated = await client.post('/api/auth/desktop/revoke-device', { deviceId: client.deviceId });
  expect(repeated.status).toBe(200);
  expect((await otherClient.get('/api/subscription')).status).toBe(200);
});

test.for<[string, Record<string, string>, number]>([
  ['from another web site', { Origin: 'https://evil.example' }, 403],
  ['from a sandboxed frame', { Origin: 'null' }, 403],
  ['with a damaged body', { 'X-Request-Checksum': '0'.repeat(64) }, 400],
  ['with the checksum of an empty body', { 'X-Request-Checksum': EMPTY_CHECKSUM }, 200],
])('responds to a request %s with status %s', async ([, headers, status]) => {
  expect((await client.request('GET', '/api/auth/config', undefined, headers)).status).toBe(status);
});

test('simulates failures for tests, and logs requests without secrets', async () => {
  await client.signIn();
  service.answerNext({ path: '/api/user/profile', status: 500, body: { error: 'Broken' } });
  const rename = () => client.request('PATCH', '/api/user/profile', { name: ' Ada ' });
  expect(await rename()).toMatchObject({ status: 500, body: { error: 'Broken' } });
  expect((await rename()).body).toEqual({ user: { id: 'user_pro', name: 'Ada' } });
  service.answerNext({ path: '/api/subscription', status: 0 });
  await expect(client.get('/api/subscription')).rejects.toThrow();
  const fromOutside = await client.post('/test/setCredits', { credits: 250 });
  expect(fromOutside.body).toEqual({ success: true });
  expect((await client.get('/api/credits/balance')).body.credits).toBe(250);
  const log = JSON.stringify(service.requests());
  expect(log).toContain('/api/auth/desktop/register-device-from-intent');
  expect(log).not.toContain(client.credential);
  expect(log).not.toContain(client.cookie);
});

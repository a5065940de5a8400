import { afterEach, expect, it } from 'vitest';
import { endTestHosts, startTestHost } from '../../testing/test-host';

const SERVICE = 'https://glimbra.example';
const USER = { id: 'u1', email: null, name: null };

afterEach(endTestHosts);

async function startSignedIn() {
  const { host, shell } = await startTestHost();
  host.store?.setSignedInUser(USER);
  host.store?.setDeviceCredential({ deviceId: 'dev_1', credential: 'secret', expiresAt: null });
  if (!host.store || !shell.requestHook) throw new Error('The host did not start.');
  return { store: host.store, hook: shell.requestHook };
}

it('only sends the device id to the service', async () => {
  const { store, hook } = await startSignedIn();
  const named = { 'X-Glimbra-Desktop-Device-Id': 'dev_1' };
  expect(hook.origin).toBe(SERVICE);
  expect(hook.beforeRequest(`${SERVICE}/api/materials?x=1`)).toEqual(named);
  for (const url of [
    `${SERVICE}/api/auth/desktop/refresh-session`,
    `${SERVICE}/apis`,
    'https://glimbra.example.evil/api/materials',
    'no address',
  ]) {
    expect(hook.beforeRequest(url)).toEqual({});
  }
  store.continueAsGuest();
  expect(hook.beforeRequest(`${SERVICE}/api/materials`)).toEqual({});
});

it.each([
  [403, 'revoked', true],
  [401, 'revoked', true],
  [403, 'other', false],
  [500, 'revoked', false],
])('a response with status %d and the mark "%s" signs the user out: %s', async (status, mark, signsOut) => {
  const { store, hook } = await startSignedIn();
  hook.onResponse({ url: `${SERVICE}/api/x`, status, headers: { 'x-glimbra-desktop-auth': mark } });
  expect(store.getAuthState().mode === 'signed-in').toBe(!signsOut);
});

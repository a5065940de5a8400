import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { VASKEL_GLIMBRA_PRODUCT_ID, VASKEL_PORTAL_ORIGIN } from '@/config/deployment';
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { openDesktopSupport, type SupportOptions } from './open-support';

const PORTAL = `${VASKEL_PORTAL_ORIGIN}/?productId=${VASKEL_GLIMBRA_PRODUCT_ID}#token=t-1`;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

interface Account {
  namespace: string;
  email: string | null;
}

function setUp(status: number, body: unknown, onRequest: (account: Account) => void = () => {}) {
  const account: Account = { namespace: 'user:1', email: 'a@b.test' };
  const requests: RemoteApiRequest[] = [];
  const opened: string[] = [];
  const options: SupportOptions = {
    store: {
      getActiveNamespace: () => account.namespace,
      getAuthState: () => ({ user: { id: '1', email: account.email, name: null } }),
    },
    remoteApi: {
      async request(request) {
        requests.push(request);
        onRequest(account);
        const data = new TextEncoder().encode(typeof body === 'string' ? body : JSON.stringify(body));
        return { ok: status < 300, status, statusText: '', url: request.url, headers: {}, data };
      },
    },
    publicOrigin: 'https://service.test',
    openExternal: async (url) => {
      opened.push(url);
    },
  };
  return { account, requests, opened, options };
}

test('a signed-in user gets a session of their own', async () => {
  const { options, opened, requests } = setUp(201, { url: PORTAL });
  await openDesktopSupport(options, 'user:1');
  expect(opened).toEqual([PORTAL]);
  expect(requests).toEqual([
    {
      url: '/api/support/session',
      method: 'POST',
      headers: {},
      body: { kind: 'empty' },
      expectedNamespace: 'user:1',
    },
  ]);
});

test('a guest gets the public page, without a request', async () => {
  const { account, options, opened, requests } = setUp(200, { url: PORTAL });
  account.namespace = 'guest';
  await openDesktopSupport(options, '');
  await openDesktopSupport({ ...options, store: null, remoteApi: null });
  expect(opened).toEqual(['https://service.test/support', 'https://service.test/support']);
  expect(requests).toEqual([]);
});

test('a page of another account is refused, without a request', async () => {
  const { options, opened, requests } = setUp(200, { url: PORTAL });
  await expect(openDesktopSupport(options, 'user:2')).rejects.toThrow('unauthorized');
  await expect(openDesktopSupport({ ...options, store: null }, 'user:1')).rejects.toThrow('unauthorized');
  expect([opened, requests]).toEqual([[], []]);
});

test.each<[string, number, unknown, ((account: Account) => void)?]>([
  ['email_unverified', 403, { error: 'email_unverified' }],
  ['identity_conflict', 409, { error: 'identity_conflict' }],
  ['support_unavailable', 401, { error: 'unauthorized' }],
  ['support_unavailable', 500, '<html>'],
  ['support_unavailable', 200, 'null'],
  ['support_unavailable', 200, { url: 4 }],
  ['support_unavailable', 200, { url: 'nonsense' }],
  ['support_unavailable', 200, { url: PORTAL.replace('https', 'http') }],
  ['support_unavailable', 200, { url: PORTAL.replace('//', '//user@') }],
  ['support_unavailable', 200, { url: PORTAL.replace('/?', '/login?') }],
  ['support_unavailable', 200, { url: PORTAL.replace('productId', 'product') }],
  ['support_unavailable', 200, { url: PORTAL.replace('#', '&') }],
  ['support_unavailable', 200, { url: PORTAL.replace('#', '&token=t-1#') }],
  ['support_unavailable', 200, { url: PORTAL.replace('t-1', '') }],
  ['unauthorized', 200, { url: PORTAL }, (account) => (account.namespace = 'guest')],
  ['unauthorized', 403, { error: 'email_unverified' }, (account) => (account.email = 'c@d.test')],
  [
    'support_unavailable',
    200,
    {},
    () => {
      throw new Error('offline');
    },
  ],
])('fails with %s when the service responds with status %i and the body %j', async (code, status, body, onRequest) => {
  const { options, opened } = setUp(status, body, onRequest);
  const failure = await openDesktopSupport(options).catch((error: Error) => error.message);
  expect([failure, opened]).toEqual([code, []]);
});

test('fails when no browser opens', async () => {
  const { options } = setUp(200, { url: PORTAL });
  const openExternal = () => Promise.reject(new Error('no browser'));
  await expect(openDesktopSupport({ ...options, openExternal })).rejects.toThrow('support_unavailable');
  await expect(openDesktopSupport({ ...options, store: null, openExternal })).rejects.toThrow('support_unavailable');
});

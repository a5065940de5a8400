import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { createRequest, createTestRemoteApi } from '../testing/remote-api';
import { removeTestStores } from '../testing/test-store';
import { resolveRemoteApiUrl } from './service-request';

const received: { headers: IncomingHttpHeaders; url?: string; body: string }[] = [];
const server = createServer(async (request, response) => {
  received.push({ headers: request.headers, url: request.url, body: await text(request) });
  if (request.url === '/api/away') response.writeHead(307, { Location: '/api/x' }).end();
  else response.writeHead(200, { 'Set-Cookie': ['session=new; Path=/', 'b=2'], 'X-Other': '1' }).end('{}');
});
let origin: string;

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => new Promise((resolve) => server.close(resolve)));
afterEach(() => {
  received.length = 0;
  vi.unstubAllEnvs();
  removeTestStores();
});

async function send(request: Partial<RemoteApiRequest>, isSignedIn = true) {
  vi.stubEnv('GLIMBRA_API_BASE_URL', origin);
  vi.stubEnv('GLIMBRA_DESKTOP_APP_VERSION', '1.2.3');
  const { store, remoteApi } = await createTestRemoteApi();
  store.mergeRemoteSetCookieHeaders(['session=old; Path=/', 'a=1'], origin);
  store.setDeviceCredential({ deviceId: 'dev_1', credential: 'secret', expiresAt: null });
  if (isSignedIn) store.setSignedInUser({ id: 'ada', email: null, name: null });
  const response = await remoteApi.request(createRequest('/api/x', request));
  return { store, response, sent: received.at(-1) };
}

it.each([
  ['/api/x?y=1#z', '/api/x?y=1'],
  ['/api', '/api'],
  ['https://glimbra.example/api/a%20b', '/api/a%20b'],
])('resolves %s to a URL of the service', (input, path) => {
  expect(resolveRemoteApiUrl(input)).toBe(`https://glimbra.example${path}`);
});

it.each([
  ['/apix', 'only allows /api requests'],
  ['/api/%2e%2e/admin', 'only allows /api requests'],
  ['//evil.example/api/x', 'only allows the configured Glimbra API origin'],
  ['https://glimbra.example.evil/api/x', 'only allows the configured Glimbra API origin'],
  ['http://glimbra.example/api/x', 'only allows the configured Glimbra API origin'],
])("refuses %s because it is outside the service's API", (input, message) => {
  expect(() => resolveRemoteApiUrl(input)).toThrow(message);
});

it('adds the session and the device id, stores the cookies of the response, and hides both from pages', async () => {
  const own = {
    Cookie: 'x=1',
    HOST: 'evil',
    origin: 'evil',
    Referer: 'evil',
    'Content-Length': '9',
    'User-Agent': 'x',
  };
  const { store, response, sent } = await send({ headers: { ...own, 'x-mine': '1' } });
  expect(sent?.headers).toMatchObject({
    host: new URL(origin).host,
    origin,
    referer: `${origin}/desktop`,
    'user-agent': 'GlimbraDesktop/1.2.3',
    'x-mine': '1',
    cookie: 'session=old; a=1',
    'x-glimbra-desktop-device-id': 'dev_1',
  });
  expect(response).toMatchObject({ ok: true, status: 200, url: `${origin}/api/x`, headers: { 'x-other': '1' } });
  expect(JSON.stringify(response.headers)).not.toContain('session');
  expect(store.getRemoteCookieHeader()).toBe('session=new; a=1; b=2');
});

it('sends neither cookies nor a device id for guests', async () => {
  const { store, sent } = await send({}, false);
  expect(sent?.headers).not.toHaveProperty('cookie');
  expect(sent?.headers).not.toHaveProperty('x-glimbra-desktop-device-id');
  expect(store.getRemoteCookieHeader()).toBe('session=old; a=1');
});

it('does not follow redirects', async () => {
  await expect(send({ url: '/api/away' })).rejects.toThrow('fetch failed');
  expect(received.map(({ url }) => url)).toEqual(['/api/away']);
});

const bytes = new TextEncoder().encode('abc');
const JSON_TYPE = { 'content-type': 'application/json' };

it.each<[RemoteApiRequest['body'], Record<string, string>, string | undefined]>([
  [{ kind: 'text', text: 'abc' }, JSON_TYPE, 'application/json'],
  [{ kind: 'binary', data: bytes, contentType: 'image/png' }, {}, 'image/png'],
  [{ kind: 'binary', data: bytes, contentType: 'image/png' }, JSON_TYPE, 'application/json'],
  [{ kind: 'binary', data: bytes }, {}, 'application/octet-stream'],
])('sends the body %j with the headers %j as %s', async (body, headers, type) => {
  const { sent } = await send({ method: 'POST', headers, body });
  expect([sent?.body, sent?.headers['content-type']]).toEqual(['abc', type]);
});

it('sends a form with a new boundary', async () => {
  const file = { kind: 'file', name: 'image', fileName: 'ä.png', mimeType: 'image/png', data: bytes } as const;
  const fields = [{ kind: 'text', name: 'note', value: 'hi' } as const, file];
  const body = { kind: 'formData', fields } as const;
  const { sent } = await send({ method: 'POST', headers: { 'content-type': 'multipart/form-data; boundary=x' }, body });
  const type = sent?.headers['content-type'] ?? '';
  const form = await new Response(sent?.body, { headers: { 'Content-Type': type } }).formData();
  expect(form.get('note')).toBe('hi');
  expect(form.get('image')).toMatchObject({ name: 'ä.png', type: 'image/png', size: 3 });
});

// The agent's streamed response, from a fake service whose chunks the tests control to the page that reads them.
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { createRequest, createTestRemoteApi, type TestRemoteApi } from '../testing/remote-api';
import { removeTestStores } from '../testing/test-store';
import { DesktopAgentStreams } from './agent-streams';

const PAGE = 1;
const CHAT = createRequest('/api/agent/chat', { method: 'POST', expectedNamespace: 'user:ada' });
const REFRESH = '/api/auth/desktop/refresh-session';
const credential = { deviceId: 'dev_1', credential: 'secret', expiresAt: null };

let test: TestRemoteApi;
let streams: DesktopAgentStreams;
/** The service's open responses. */
let responses: ServerResponse[];
/** The refusals that the service sends before the next stream. */
let refusals: { readonly status: number; readonly mark?: string }[];

const server = createServer((request, response) => {
  if (request.url === REFRESH) {
    response.end(JSON.stringify({ deviceCredential: credential, user: { id: 'ada' } }));
    return;
  }
  if (request.url !== CHAT.url) {
    response.end('{}');
    return;
  }
  const refusal = refusals.shift();
  if (refusal) {
    response.writeHead(refusal.status, { 'x-glimbra-desktop-auth': refusal.mark ?? '' }).end('{"message":"No."}');
    return;
  }
  response.writeHead(200, { 'Content-Type': 'text/event-stream', 'Set-Cookie': 'session=1' });
  response.write('first');
  responses.push(response);
});

beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)));
afterAll(() => new Promise((resolve) => server.close(resolve)));
beforeEach(async () => {
  responses = [];
  refusals = [];
  vi.stubEnv('GLIMBRA_API_BASE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  test = await createTestRemoteApi();
  test.store.setSignedInUser({ id: 'ada', email: null, name: null });
  test.store.setDeviceCredential(credential);
  streams = new DesktopAgentStreams(test.remoteApi);
});
afterEach(async () => {
  streams.cancelOwner(PAGE);
  test.remoteApi.stopAuthMaintenance();
  await test.remoteApi.waitForPendingRemoteTasks();
  server.closeAllConnections();
  vi.unstubAllEnvs();
  removeTestStores();
});

const open = () => streams.open(PAGE, 'a', CHAT);
async function read(): Promise<string | undefined> {
  const { done, data } = await streams.read(PAGE, 'a');
  return done ? undefined : new TextDecoder().decode(data);
}
const isClosed = () => vi.waitFor(() => expect(responses.map(({ destroyed }) => destroyed)).toEqual([true]));

it('the response arrives in chunks, without cookies, until the service ends it', async () => {
  const { status, headers } = await open();
  expect([status, headers['content-type'], headers['set-cookie']]).toEqual([200, 'text/event-stream', undefined]);
  expect(await read()).toBe('first');
  const second = read();
  responses[0]?.write('second');
  expect(await second).toBe('second');
  responses[0]?.end();
  expect(await read()).toBeUndefined();
});

it('the response fails when the service drops the connection', async () => {
  await open();
  await read();
  responses[0]?.destroy();
  await expect(read()).rejects.toThrow('terminated');
});

it('the request to the service is aborted when the page cancels it', async () => {
  await open();
  await streams.cancel(PAGE, 'a');
  await isClosed();
});

it.each(['signOut', 'stopAuthMaintenance'] as const)('the response ends when the sign-in ends (%s)', async (end) => {
  await open();
  await read();
  const reading = expect(read()).rejects.toThrow('aborted');
  await test.remoteApi[end]();
  await reading;
  await isClosed();
});

it('the response begins after an expired session has been renewed', async () => {
  refusals.push({ status: 401 });
  expect(await open()).toMatchObject({ status: 200 });
  expect(await read()).toBe('first');
});

it('the response contains the refusal if the service also refuses the renewed session', async () => {
  refusals.push({ status: 403 }, { status: 403 });
  expect(await open()).toMatchObject({ status: 403 });
  expect(await read()).toBe('{"message":"No."}');
});

it('a revoked device is signed out', async () => {
  refusals.push({ status: 401, mark: 'revoked' });
  await expect(open()).rejects.toThrow('Desktop account changed during sync');
  expect(test.notices).toMatchObject([{ message: 'No.' }]);
});

it.each([[{ url: '/api/agent/chats' }], [{ method: 'GET' }], [{ expectedNamespace: undefined }]])(
  'other requests cannot be streamed: $0',
  async (change) => {
    await expect(streams.open(PAGE, 'a', { ...CHAT, ...change })).rejects.toThrow(
      'Only account-bound Agent chat requests may stream',
    );
  },
);

import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestStore, removeTestStores } from '../testing/test-store';
import { DesktopCompatibilityService, REFRESH_MS } from './compatibility-service';

/** The service's response, set by each test. */
let handleRequest: (response: ServerResponse) => void;
let requests: IncomingMessage[];
const server = createServer((request, response) => {
  requests.push(request);
  handleRequest(response);
});
const respondWithPolicy = (minimumVersion: string | null) => {
  handleRequest = (response) => response.end(JSON.stringify({ schemaVersion: 1, minimumVersion }));
};

beforeEach(async () => {
  requests = [];
  respondWithPolicy(null);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  vi.stubEnv('GLIMBRA_API_BASE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  vi.stubEnv('GLIMBRA_DESKTOP_APP_VERSION', '1.0.0-beta.1');
});
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  removeTestStores();
  server.closeAllConnections();
  await new Promise((resolve) => server.close(resolve));
});

const queueJob = (gate: DesktopCompatibilityService) => gate.beforeRequest('/api/ai/queue?a=1', 'POST');
const refusal = (minimumVersion: string, upgrade = 'required') =>
  new Response(null, {
    status: 426,
    headers: { 'X-Glimbra-Desktop-Upgrade': upgrade, 'X-Glimbra-Desktop-Minimum-Version': minimumVersion },
  });

it('refuses paid work below the minimum version, even after a restart without the service', async () => {
  respondWithPolicy('1.0.0');
  const store = await openTestStore();
  const changed = vi.fn();
  const gate = new DesktopCompatibilityService(store, changed);
  expect(await gate.beforeRequest('/api/credits/balance', 'GET')).toBeNull();
  expect(requests).toHaveLength(0);

  const [response] = await Promise.all([queueJob(gate), gate.refresh()]);
  expect(await response?.json()).toMatchObject({ code: 'desktop_update_required', minimumVersion: '1.0.0' });
  expect(requests.map(({ url, headers }) => [url, headers['user-agent'], headers.cookie])).toEqual([
    ['/api/desktop/compatibility', 'GlimbraDesktop/1.0.0-beta.1', undefined],
  ]);
  expect(changed).toHaveBeenCalledOnce();
  expect(gate.getStatus()).toEqual({
    minimumVersion: '1.0.0',
    required: true,
    checkedAt: expect.any(Number),
    error: false,
  });

  handleRequest = (broken) => broken.destroy();
  const next = new DesktopCompatibilityService(store);
  expect(next.getStatus()).toEqual({ minimumVersion: '1.0.0', required: true, checkedAt: null, error: false });
  expect((await queueJob(next))?.status).toBe(426);
  expect(next.getStatus().error).toBe(true);

  vi.stubEnv('GLIMBRA_API_BASE_URL', 'http://127.0.0.1:9');
  expect(new DesktopCompatibilityService(store).getStatus().minimumVersion).toBeNull();
});

it('requests the policy at most every five minutes', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const gate = new DesktopCompatibilityService(await openTestStore());
  for (const expected of [1, 1, 2]) {
    expect(await queueJob(gate)).toBeNull();
    expect(requests).toHaveLength(expected);
    vi.setSystemTime(Date.now() + REFRESH_MS / 2);
  }
});

it.each<[string, (response: ServerResponse) => void]>([
  ['an error', (response) => response.writeHead(500).end('{"schemaVersion":1,"minimumVersion":"9.0.0"}')],
  ['a redirect', (response) => response.writeHead(302, { location: '/elsewhere' }).end()],
  ['garbage', (response) => response.end('<html>')],
  ['an endless response', (response) => response.write(' '.repeat(2_000_000))],
])('allows paid work when the service responds with %s', async (_, send) => {
  handleRequest = send;
  const gate = new DesktopCompatibilityService(await openTestStore());
  expect(await queueJob(gate)).toBeNull();
  expect(gate.getStatus()).toEqual({ minimumVersion: null, required: false, checkedAt: null, error: true });
  expect(requests).toHaveLength(1);
});

it('learns higher minimums from refusals, and prefers them to a policy that was requested earlier', async () => {
  const gate = new DesktopCompatibilityService(await openTestStore());
  gate.observeResponse(refusal('3.0.0'));
  for (const ignored of [refusal('2.0.0'), refusal('9.0.0', 'Required'), refusal('v9'), refusal('')]) {
    gate.observeResponse(ignored);
  }
  expect(gate.getStatus().minimumVersion).toBe('3.0.0');

  handleRequest = (response) => {
    gate.observeResponse(refusal('4.0.0'));
    response.end('{"schemaVersion":1,"minimumVersion":"3.0.0"}');
  };
  await gate.refresh();
  expect(gate.getStatus()).toMatchObject({ minimumVersion: '4.0.0', required: true });
});

it("applies a policy that can't be stored until the end of this run", async () => {
  respondWithPolicy('1.0.0');
  const store = await openTestStore();
  const gate = new DesktopCompatibilityService(store);
  store.close();
  await gate.refresh();
  expect(gate.getStatus()).toMatchObject({ required: true, error: true });
});

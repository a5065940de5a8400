import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';
import type { AiJobSocketState } from '@/desktop/shared/ai-jobs';
import { FakeShell, type FakeWindow } from '@/desktop/shell/testing/fake-shell';
import type { DesktopStore } from '../store/desktop-store';
import { openTestStore, removeTestStores } from '../testing/test-store';
import { DesktopAIJobWebSocket } from './ai-job-socket';

/** A service that records the messages it receives. */
let server: WebSocketServer;
let clients: WebSocket[];
let receivedMessages: unknown[];
let closeReasons: string[];
let upgrades: number;
/** The HTTP status with which the service refuses connections; null while it accepts them. */
let refusal: number | null;
let respondsToPings: boolean;

let store: DesktopStore;
let window: FakeWindow;
let socket: DesktopAIJobWebSocket;
const restoreSession = vi.fn(async () => true);

beforeEach(async () => {
  [clients, receivedMessages, closeReasons, upgrades, refusal, respondsToPings] = [[], [], [], 0, null, true];
  server = new WebSocketServer({
    port: 0,
    host: '127.0.0.1',
    path: '/api/ai/jobs/ws',
    verifyClient: (_info, done) => {
      upgrades += 1;
      done(refusal === null, refusal ?? undefined);
    },
  });
  server.on('connection', (client, { headers }) => {
    clients.push(client);
    receivedMessages.push([headers.cookie, headers.origin, headers.referer, headers['user-agent']]);
    client.on('message', (data) => {
      const message = JSON.parse(String(data));
      if (message.type !== 'ping') receivedMessages.push(message);
      else if (respondsToPings) client.send('{"type":"pong"}');
    });
    const ends = closeReasons; // the next test has a list of its own
    client.on('close', (code, reason) => ends.push(`${code} ${reason}`));
  });
  await once(server, 'listening');
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  vi.stubEnv('GLIMBRA_API_BASE_URL', baseUrl);
  vi.stubEnv('GLIMBRA_DESKTOP_APP_VERSION', '1.2.3');

  store = await openTestStore();
  store.setSignedInUser({ id: 'a', email: null, name: null });
  store.mergeRemoteSetCookieHeaders(['session=1'], baseUrl);
  window = new FakeShell().createWindow({ title: '', profile: 'main', width: 1, height: 1 });
  restoreSession.mockReset().mockResolvedValue(true);
  socket = new DesktopAIJobWebSocket({ store, remoteApi: { restoreSession }, getMainWindow: () => window });
});
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  socket.close();
  for (const client of server.clients) client.terminate();
  await new Promise((resolve) => server.close(resolve));
  removeTestStores();
});

const states = () =>
  window.page.sent
    .filter(({ channel }) => channel === 'desktop:ai-jobs:state')
    .map(({ payload }) => payload as AiJobSocketState);
const messages = () =>
  window.page.sent.filter(({ channel }) => channel === 'desktop:ai-jobs:message').map(({ payload }) => payload);

/** Waits in real time, even with fake timers. */
async function until(condition: () => boolean): Promise<void> {
  while (!condition()) await new Promise((resolve) => setImmediate(resolve));
}
const isConnected = () => socket.getState().phase === 'connected';
const useFakeTimers = () =>
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });

it('follows jobs as the signed-in user, and closes after the last one', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  expect(socket.subscribe(['', ''], 'tab').phase).toBe('idle');
  socket.subscribe(['a'], 'tab');
  socket.subscribe(['b', ''], '');
  await until(() => receivedMessages.length === 2);
  const origin = process.env.GLIMBRA_API_BASE_URL;
  expect(receivedMessages).toEqual([
    ['session=1', origin, `${origin}/editor`, 'GlimbraDesktop/1.2.3'],
    { type: 'subscribe', predictionIds: ['a', 'b'], tabId: 'tab' },
  ]);

  const update = { type: 'prediction_completed', predictionId: 'a', status: 'completed', more: [1] };
  for (const text of ['{', 'null', JSON.stringify(update)]) clients[0]?.send(text);
  await until(() => messages().length > 0);
  expect(messages()).toEqual([update]);
  expect(warn).toHaveBeenCalledWith('[DesktopAIJobWebSocket] Ignoring invalid WebSocket message:', '{');

  socket.subscribe(['c'], 'tab');
  socket.unsubscribe(['a', 'b']);
  expect(socket.unsubscribe(['c'])).toMatchObject({ phase: 'closed', message: 'No active AI jobs' });
  await until(() => closeReasons.length > 0);
  expect(receivedMessages.slice(2)).toEqual([
    { type: 'subscribe', predictionIds: ['c'], tabId: 'tab' },
    { type: 'unsubscribe', predictionIds: ['a', 'b'] },
    { type: 'unsubscribe', predictionIds: ['c'] },
  ]);
  expect(closeReasons).toEqual(['1000 No active AI jobs']);
  expect(upgrades).toBe(1);
  expect(states().map(({ message }) => message)).toEqual([
    'Connecting to AI job WebSocket',
    'Connecting to AI job WebSocket',
    'Connected',
    'No active AI jobs',
  ]);
});

describe('a lost connection', () => {
  it('is restored, with all jobs', async () => {
    useFakeTimers();
    socket.subscribe(['a'], 'tab');
    await until(() => receivedMessages.length === 2);
    clients[0]?.close(1012, 'Restart');
    await until(() => !isConnected());
    expect(states().slice(-2)).toMatchObject([
      { phase: 'closed', message: 'Restart' },
      { phase: 'connecting', message: 'Reconnecting in 1000ms', attempt: 1 },
    ]);
    vi.advanceTimersByTime(1000);
    await until(() => receivedMessages.length === 4);
    expect(receivedMessages[3]).toEqual(receivedMessages[1]);
  });

  it('is retried indefinitely, at growing intervals, and at once after the computer wakes up', async () => {
    useFakeTimers();
    refusal = 503;
    socket.subscribe(['a'], 'tab');
    const delays: number[] = [];
    for (let attempt = 1; attempt <= 7; attempt++) {
      await until(() => socket.getState().message?.startsWith('Reconnecting') ?? false);
      const delay = Number(/\d+/.exec(socket.getState().message ?? '')?.[0]);
      delays.push(delay);
      vi.advanceTimersByTime(delay - 1);
      expect(socket.getState().message).toMatch(/^Reconnecting/);
      if (attempt < 7) vi.advanceTimersByTime(1);
    }
    expect(delays).toEqual([1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]);
    expect(upgrades).toBe(7);
    refusal = null;
    socket.handleResume();
    await until(isConnected);
  });

  it('is detected when the service stops responding', async () => {
    useFakeTimers();
    socket.subscribe(['a'], 'tab');
    await until(() => receivedMessages.length === 2);
    vi.advanceTimersByTime(30_000);
    await until(() => messages().length === 1);
    respondsToPings = false;
    vi.advanceTimersByTime(39_999);
    expect(isConnected()).toBe(true);
    vi.advanceTimersByTime(1);
    expect(states().at(-2)).toMatchObject({ phase: 'closed', message: 'Pong timeout' });
    await until(() => closeReasons.length > 0);
    expect(closeReasons).toEqual(['4000 Pong timeout']);
    vi.advanceTimersByTime(1000);
    await until(isConnected);

    socket.handleResume();
    vi.advanceTimersByTime(10_000);
    expect(isConnected()).toBe(false);
  });
});

it.each<[string, () => void, string]>([
  ['the page leaves', () => socket.disconnect(), 'Disconnected'],
  ['the user signs out', () => signOut(), 'Desktop account signed out'],
  ['the last job ends', () => socket.unsubscribe(['a']), 'No active AI jobs'],
])('opens no connection when %s while it waits for the session', async (_, end, message) => {
  let finish = (_restored: boolean) => {};
  restoreSession.mockReturnValue(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  socket.subscribe(['a'], 'tab');
  end();
  finish(true);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(upgrades).toBe(0);
  expect(socket.getState()).toMatchObject({ phase: 'closed', message });

  // After another sign-in, or when the page reloads, there is one connection, only for jobs that are still followed.
  store.setSignedInUser({ id: 'b', email: null, name: null });
  store.mergeRemoteSetCookieHeaders(['session=2'], 'http://127.0.0.1');
  for (let load = 0; load < 3; load++) socket.connect();
  await until(isConnected);
  socket.connect();
  socket.subscribe(['z'], 'tab');
  await until(() => receivedMessages.some((entry) => JSON.stringify(entry).includes('"z"')));
  expect(upgrades).toBe(1);
  expect(JSON.stringify(receivedMessages).includes('"a"')).toBe(message === 'Disconnected');
});

function signOut() {
  socket.closeForAuthChange('Desktop account signed out');
  store.clearAuth();
}

it("reports why it can't connect, and keeps trying", async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  useFakeTimers();
  store.setRemoteCookies([{ name: 'a', value: '1', domain: 'x', path: '/', expiresAt: 1 }], 'http://127.0.0.1');
  restoreSession.mockRejectedValue(new TypeError('fetch failed'));
  socket.subscribe(['a'], 'tab');
  await until(() => states().length === 3);
  expect(states().slice(1)).toMatchObject([
    {
      phase: 'failed',
      message: 'No Desktop remote session is available for AI job WebSocket',
      canFallback: true,
      attempt: 0,
    },
    { phase: 'connecting', attempt: 1 },
  ]);
  store.clearAuth();
  expect(socket.connect()).toMatchObject({ phase: 'closed', message: 'Desktop account is not signed in' });
});

it('shortens a long close reason without splitting a character', async () => {
  socket.subscribe(['a'], 'tab');
  await until(isConnected);
  const message = `a${'é'.repeat(100)}`;
  expect(socket.closeForAuthChange(message).message).toBe(message);
  await until(() => closeReasons.length > 0);
  expect(closeReasons).toEqual([`1000 a${'é'.repeat(61)}`]);
});

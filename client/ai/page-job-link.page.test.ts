import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { AIJobConnection } from './job-connection';
import { createJobLink, isDevelopmentServer, PageJobLink } from './job-links';

/** Replaces the page's socket, and plays the service's part. */
class FakeSocket extends EventTarget {
  static readonly OPEN = 1;
  static readonly all: FakeSocket[] = [];
  readyState = 0;
  readonly sent: { type: string; predictionIds?: string[] }[] = [];
  closedWith: unknown[] = [];

  constructor(readonly url: string) {
    super();
    FakeSocket.all.push(this);
  }
  open() {
    this.readyState = 1;
    this.dispatchEvent(new Event('open'));
  }
  receive(message: object) {
    this.dispatchEvent(new MessageEvent('message', { data: JSON.stringify(message) }));
  }
  end(code: number) {
    this.readyState = 3;
    this.dispatchEvent(new CloseEvent('close', { code }));
  }
  send(text: string) {
    this.sent.push(JSON.parse(text));
  }
  close(...args: unknown[]) {
    this.closedWith = args;
  }
}

const last = () => {
  const socket = FakeSocket.all.at(-1);
  if (!socket) throw new Error('There is no socket.');
  return socket;
};
let connection: AIJobConnection;
const onUpdate = vi.fn();

beforeEach(() => {
  FakeSocket.all.length = 0;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  vi.stubGlobal('WebSocket', FakeSocket);
  connection = new AIJobConnection(new PageJobLink());
  connection.start();
});
afterEach(() => {
  connection.stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const follow = (predictionId: string) =>
  connection.registerPrediction({ predictionId, jobId: 'job', source: 'upscale', onUpdate });

it('opens for jobs, reconnects after each loss, and closes when unused', () => {
  expect(FakeSocket.all).toHaveLength(0);
  follow('a');
  last().open();
  expect(last().url).toBe(`${location.origin.replace('http', 'ws')}/api/ai/jobs/ws`);
  expect(last().sent).toMatchObject([{ type: 'subscribe', predictionIds: ['a'] }]);
  last().receive({ type: 'prediction_failed', predictionId: 'a', status: 'failed', lastError: 'x' });
  expect(onUpdate).toHaveBeenCalledWith(expect.objectContaining({ lastError: 'x' }));

  last().end(1000);
  expect(connection.state.getState().isConnected).toBe(false);
  for (const delay of [1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]) {
    const count = FakeSocket.all.length;
    vi.advanceTimersByTime(delay - 1);
    expect(FakeSocket.all).toHaveLength(count);
    vi.advanceTimersByTime(1);
    expect(FakeSocket.all).toHaveLength(count + 1);
    last().end(1006);
  }
  window.dispatchEvent(new Event('online'));
  last().open();

  vi.advanceTimersByTime(30_000);
  last().receive({ type: 'pong' });
  const silent = last();
  vi.advanceTimersByTime(40_000);
  expect(silent.closedWith).toEqual([4000, 'Pong timeout']);
  vi.advanceTimersByTime(1000);
  expect(last()).not.toBe(silent);
  last().open();

  connection.unregisterPrediction('a');
  vi.advanceTimersByTime(29_000);
  last().receive({ type: 'pong' });
  vi.advanceTimersByTime(1000);
  expect(last().closedWith).toEqual([1000, 'No pending jobs']);
  const count = FakeSocket.all.length;
  vi.advanceTimersByTime(100_000);
  expect(FakeSocket.all).toHaveLength(count);
});

it('waits for the network', () => {
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  follow('a');
  last().end(1006);
  vi.advanceTimersByTime(100_000);
  expect(FakeSocket.all).toHaveLength(1);
  onLine.mockReturnValue(true);
  window.dispatchEvent(new Event('online'));
  expect(FakeSocket.all).toHaveLength(2);
});

it('closes with the session that opened it', () => {
  const { setSession } = useSessionStore.getState();
  setSession(sampleSession('ada'));
  follow('a');
  const adasSocket = last();
  adasSocket.open();
  setSession(sampleSession('bob'));
  expect(adasSocket.closedWith).toEqual([1000, 'Signed out']);
  vi.advanceTimersByTime(1000);
  expect(last()).not.toBe(adasSocket);
  setSession(null);
});

it('recognises development servers, which forward no sockets', () => {
  expect(isDevelopmentServer({ hostname: '[::1]', port: '3000' })).toBe(true);
  expect(isDevelopmentServer({ hostname: 'glimbra.example', port: '3000' })).toBe(false);
  expect(isDevelopmentServer({ hostname: 'localhost', port: '' })).toBe(false);
  expect(createJobLink()).toBeInstanceOf(PageJobLink);
});

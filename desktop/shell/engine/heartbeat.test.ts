import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DevTools } from './devtools';
import { watchHeartbeat } from './heartbeat';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test('a page that hangs and its recovery are both reported, even after an earlier crash', async () => {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()];
  const events: string[] = [];
  const record = (what: string) => () => events.push(what);
  watchHeartbeat(new DevTools(toBrowser, fromBrowser), {
    onUnresponsive: record('silent'),
    onResponsive: record('back'),
  });

  const settle = () => new Promise((resolve) => setImmediate(resolve));
  const respond = async (content: object) => {
    const { id } = JSON.parse(String(toBrowser.read()).slice(0, -1));
    fromBrowser.write(`${JSON.stringify({ id, ...content })}\0`);
    await settle();
  };
  const pass = async (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000);
    await settle();
  };
  await respond({ error: { message: 'Target crashed' } });
  await pass(4);
  await respond({ result: {} });
  await pass(4);
  await pass(8);
  expect(events).toEqual(['silent']);
  await respond({ result: {} });
  expect(events).toEqual(['silent', 'back']);
});

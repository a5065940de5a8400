import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { readWithTimeout } from './response-timeout';

afterEach(() => void vi.useRealTimers());

test('waits for all chunks of a slow response, but only 20 seconds for each', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const chunks = new TransformStream<Uint8Array, Uint8Array>();
  const writer = chunks.writable.getWriter();
  const advance = async (ms: number) => {
    await new Promise(setImmediate); // lets the written chunk arrive
    vi.advanceTimersByTime(ms);
  };
  const long = readWithTimeout(new Response(chunks.readable), 100);
  for (let chunk = 0; chunk < 5; chunk++) {
    await writer.write(Uint8Array.of(chunk));
    await advance(15_000);
  }
  await writer.close();
  expect([...(await long)]).toEqual([0, 1, 2, 3, 4]);

  const silent = new ReadableStream({ start: (stream) => stream.enqueue(Uint8Array.of(1)) });
  const failure = expect(readWithTimeout(new Response(silent), 100)).rejects.toThrow('fetch failed');
  await advance(20_000);
  await failure;
});

test('a response that is cut off fails like a request without a network', async () => {
  const server = createServer((_, response) => {
    response.writeHead(200, { 'Content-Length': 9 });
    response.write('half', () => response.destroy());
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  onTestFinished(() => void server.close());
  const response = await fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  await expect(readWithTimeout(response, 100)).rejects.toThrow('fetch failed');
});

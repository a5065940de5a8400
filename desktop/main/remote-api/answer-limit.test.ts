import { afterEach, expect, test, vi } from 'vitest';
import { readInTime } from './answer-limit';

afterEach(() => void vi.useRealTimers());

test('waits for a long answer piece by piece, and for 20 seconds when it has fallen silent', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const pieces = new TransformStream<Uint8Array, Uint8Array>();
  const writer = pieces.writable.getWriter();
  const pass = async (ms: number) => {
    await new Promise(setImmediate); // what was written has arrived
    vi.advanceTimersByTime(ms);
  };
  const long = readInTime(new Response(pieces.readable), 100);
  for (let piece = 0; piece < 5; piece++) {
    await writer.write(Uint8Array.of(piece));
    await pass(15_000);
  }
  await writer.close();
  expect([...(await long)]).toEqual([0, 1, 2, 3, 4]);

  const silent = new ReadableStream({ start: (stream) => stream.enqueue(Uint8Array.of(1)) });
  const failure = expect(readInTime(new Response(silent), 100)).rejects.toThrow('fetch failed');
  await pass(20_000);
  await failure;
});

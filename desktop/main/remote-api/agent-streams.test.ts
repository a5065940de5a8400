import { expect, test } from 'vitest';
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { DesktopAgentStreams } from './agent-streams';

const REQUEST: RemoteApiRequest = { url: '/api/agent/chat', method: 'POST', headers: {}, body: { kind: 'empty' } };
const PAGE = 1;
const OTHER_PAGE = 2;

/** Starts a service that responds to each request with the chunks, and then ends the response or stalls. */
function startService(chunks: readonly string[], { ends = true } = {}) {
  const controllers: AbortController[] = [];
  const streams = new DesktopAgentStreams({
    async streamAgentChat(_, controller) {
      controllers.push(controller);
      const body = new ReadableStream({
        start(stream) {
          for (const piece of chunks) stream.enqueue(new TextEncoder().encode(piece));
          if (ends) stream.close();
          controller.signal.addEventListener('abort', () => ends || stream.error(controller.signal.reason));
        },
      });
      return new Response(body, { status: 201, statusText: 'Created', headers: { 'x-chat': 'c1' } });
    },
  });
  return { streams, controllers };
}

test('passes the response on in chunks', async () => {
  const { streams } = startService(['one', 'two']);
  expect(await streams.open(PAGE, 'a', REQUEST)).toEqual({
    status: 201,
    statusText: 'Created',
    headers: { 'x-chat': 'c1' },
  });
  expect(await streams.read(PAGE, 'a')).toEqual({ done: false, data: new TextEncoder().encode('one') });
  await streams.read(PAGE, 'a');
  expect(await streams.read(PAGE, 'a')).toEqual({ done: true });
  await expect(streams.read(PAGE, 'a')).rejects.toThrow('Agent stream unavailable');
});

test('allows four streams per page, each with a unique id', async () => {
  const { streams } = startService([]);
  const refused = new Error('Invalid or excessive Agent stream request');
  for (const id of ['', 'x'.repeat(129)]) await expect(streams.open(PAGE, id, REQUEST)).rejects.toThrow(refused);
  const opened = ['a', 'b', 'c', 'x'.repeat(128)].map((id) => streams.open(PAGE, id, REQUEST));
  await expect(streams.open(PAGE, 'e', REQUEST)).rejects.toThrow(refused);
  await expect(streams.open(OTHER_PAGE, 'a', REQUEST)).rejects.toThrow(refused);
  await streams.open(OTHER_PAGE, 'e', REQUEST);
  await Promise.all(opened);
  await streams.cancel(PAGE, 'b');
  await streams.open(PAGE, 'b', REQUEST);
});

test("keeps a page's streams from other pages", async () => {
  const { streams, controllers } = startService(['one']);
  await streams.open(PAGE, 'a', REQUEST);
  await expect(streams.read(OTHER_PAGE, 'a')).rejects.toThrow('Agent stream unavailable');
  await streams.cancel(OTHER_PAGE, 'a');
  streams.cancelOwner(OTHER_PAGE);
  expect(controllers[0]?.signal.aborted).toBe(false);
  expect(await streams.read(PAGE, 'a')).toMatchObject({ done: false });
});

test('aborts the remote requests of a closed page, even during a read', async () => {
  const { streams, controllers } = startService([], { ends: false });
  await streams.open(PAGE, 'a', REQUEST);
  await streams.open(PAGE, 'b', REQUEST);
  const reading = expect(streams.read(PAGE, 'a')).rejects.toThrow('aborted');
  streams.cancelOwner(PAGE);
  await reading;
  expect(controllers.map(({ signal }) => signal.aborted)).toEqual([true, true]);
  await expect(streams.read(PAGE, 'b')).rejects.toThrow('Agent stream unavailable');
});

test('removes a stream that failed to open, but not a newer one with the same id', async () => {
  const resolvers: ((response: Response) => void)[] = [];
  const streams = new DesktopAgentStreams({
    streamAgentChat: () => new Promise((resolve) => resolvers.push(resolve)),
  });
  const first = streams.open(PAGE, 'a', REQUEST);
  await streams.cancel(PAGE, 'a');
  const second = streams.open(PAGE, 'a', REQUEST);
  resolvers[0]?.(new Response('late'));
  await expect(first).rejects.toThrow('aborted');
  resolvers[1]?.(new Response('answer'));
  expect(await second).toMatchObject({ status: 200 });
  expect(await streams.read(PAGE, 'a')).toMatchObject({ done: false });
});

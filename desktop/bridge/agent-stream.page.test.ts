/*
 * Tests the streamed path of `universalFetch` against a fake host that hands out prepared chunks.
 * A request opens a stream under a fresh id, each read of the body fetches from the host, and the
 * stream ends by completion, abort, early cancel or failure. The tests count `api.cancelStream`
 * calls, because a finished stream must not be cancelled and an unfinished one must be cancelled
 * exactly once.
 */
import { expect, test, vi } from 'vitest';
import type { AgentStreamChunk } from '@/desktop/shared/remote-api';
import { type FakeHost, installFakeBridge } from './testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from './testing/samples.page';
import { universalFetch } from './universal-fetch.page';

const head = { status: 200, statusText: 'OK', headers: { 'content-type': 'text/event-stream' } };
const chunk = (text: string): AgentStreamChunk => ({ done: false, data: new TextEncoder().encode(text) });

/** A host that streams these chunks, followed by the results of `then`. */
function startAgent(chunks: AgentStreamChunk[], then: () => AgentStreamChunk = () => ({ done: true })): FakeHost {
  // Reading shifts chunks off this copy, so the caller's array stays intact. Once it is empty,
  // `then` answers each further read.
  const rest = [...chunks];
  return installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'user_1' }),
    'api.openStream': head,
    'api.readStream': () => rest.shift() ?? then(),
    'api.cancelStream': undefined,
  });
}

const ask = (signal?: AbortSignal) => universalFetch('/api/agent/chat', { method: 'POST', body: '{}', signal });

test("the response arrives chunk by chunk, and its end doesn't cancel the stream", async () => {
  // The middle result has neither data nor an end. The reader must ask again by itself, because a
  // `pull` that enqueues nothing isn't repeated.
  const host = startAgent([chunk('one '), { done: false }, chunk('two')]);
  const response = await ask();
  expect([response.status, response.headers.get('content-type')]).toEqual([200, 'text/event-stream']);
  // Nothing is fetched before the body is read, since the stream has a high-water mark of 0.
  expect(host.calls('api.readStream')).toEqual([]);
  expect(await response.text()).toBe('one two');
  expect(host.calls('api.cancelStream')).toEqual([]);

  const [[id, request] = []] = host.calls('api.openStream');
  expect(request).toMatchObject({ url: '/api/agent/chat', method: 'POST', expectedNamespace: 'user:user_1' });
  // The sets collapse repeated reads, so this proves that all of them used the id from the opening
  // call.
  expect(new Set(host.calls('api.readStream').flat())).toEqual(new Set([id]));
});

test('only chat requests are streamed', async () => {
  const host = startAgent([]);
  host.respond('api.request', sampleResponse({}));
  // Neither a lower-case method nor a longer path counts as a chat request; both take the ordinary
  // `api.request` route.
  await universalFetch('/api/agent/chat', { method: 'post', body: '{}' });
  await universalFetch('/api/agent/chat/history', { method: 'POST', body: '{}' });
  expect(host.log.filter((name) => name !== 'app.getStatus')).toEqual(['api.request', 'api.request']);
});

test('an abort cancels the stream once, and its reason becomes the error of the body', async () => {
  const host = startAgent([chunk('one'), chunk('two')]);
  const control = new AbortController();
  const reader = (await ask(control.signal)).body?.getReader();
  expect((await reader?.read())?.value).toEqual(chunk('one').data);
  control.abort('left');
  await expect(reader?.read()).rejects.toBe('left');
  // Cancelling a stream that has already failed rejects with its stored error, which is of no
  // interest here. What matters is that it causes no second `api.cancelStream`.
  await reader?.cancel().catch(() => {});
  // The opening call was recorded as `[id, request]`; its first element alone is the expected
  // argument list of the cancellation.
  expect(host.calls('api.cancelStream')).toEqual([host.calls('api.openStream')[0]?.slice(0, 1)]);
});

test('a reader that stops early cancels the stream', async () => {
  const host = startAgent([chunk('one')]);
  await (await ask()).body?.cancel();
  expect(host.calls('api.cancelStream')).toHaveLength(1);
});

test('failures of the host reach the caller, and cancel the stream', async () => {
  const host = startAgent([chunk('one')], () => {
    throw new Error('Agent stream unavailable');
  });
  const reader = (await ask()).body?.getReader();
  await reader?.read();
  await expect(reader?.read()).rejects.toThrow(new Error('Agent stream unavailable'));
  expect(host.calls('api.cancelStream')).toHaveLength(1);

  host.respond('api.openStream', () => {
    throw new Error('Invalid or excessive Agent stream request');
  });
  await expect(ask()).rejects.toThrow(new Error('Invalid or excessive Agent stream request'));
  // The count is cumulative: one from the failed read above and one from this failed opening. The
  // page can't tell how far the host got, so it cancels even then.
  expect(host.calls('api.cancelStream')).toHaveLength(2);
});

test('an abort while the stream opens rejects with the reason of the abort', async () => {
  const host = startAgent([]);
  const control = new AbortController();
  // The abort comes first and the host's own error second. The caller must see "left", the reason,
  // and not "The host gave up".
  host.respond('api.openStream', () => {
    control.abort('left');
    throw new Error('The host gave up');
  });
  await expect(ask(control.signal)).rejects.toBe('left');
  await vi.waitFor(() => expect(host.calls('api.cancelStream')).toHaveLength(1));
});

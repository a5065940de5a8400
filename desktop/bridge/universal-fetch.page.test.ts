/*
 * Follows requests through `universalFetch` in both of its modes. With a fake host installed, the
 * tests compare the encoded request that the host records and the `Response` built from its data,
 * and abort at different moments between the two. Without a host, `window.fetch` is replaced by a
 * spy, which has to be restored before the test ends. The fake is installed inside each test that
 * needs it, so the tests at the end run as a plain page.
 */
import { describe, expect, test, vi } from 'vitest';
import type { RemoteApiRequestBody } from '@/desktop/shared/remote-api';
import { getDesktopPublicUrl, getDesktopStatus } from './client.page';
import { installFakeBridge } from './testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from './testing/samples.page';
import { type UniversalFetchOptions, universalFetch } from './universal-fetch.page';

/**
 * The signed-in user from whom the default namespace "user:user_1" is derived. Without a response
 * to `app.getStatus`, a request would fail before it is sent.
 */
const signedIn = { 'app.getStatus': sampleStatus({ userId: 'user_1' }) };

/** Returns the request that the host receives. */
async function getSentRequest(input: RequestInfo | URL, options?: UniversalFetchOptions) {
  // May be called repeatedly in one test: each call puts a new host on `window`, so the first
  // recorded request is the one just made.
  const host = installFakeBridge({ ...signedIn, 'api.request': sampleResponse({}) });
  await universalFetch(input, options);
  return host.calls('api.request')[0]?.[0];
}

const bytes = (...values: number[]) => new Uint8Array(values);

describe('the request', () => {
  test("only contains the path within the page's own origin, and the account", async () => {
    // `toEqual` on the whole request also shows that nothing else is sent, such as `isSentOnce`
    // when it isn't set. The fragment is lost because only path and query are joined for the
    // page's own origin.
    expect(await getSentRequest('/api/x?y=1#top')).toEqual({
      url: '/api/x?y=1',
      method: 'GET',
      headers: {},
      body: { kind: 'empty' },
      expectedNamespace: 'user:user_1',
    });
    // Another origin keeps its complete address, including the fragment.
    expect(await getSentRequest('https://glimbra.example/api/x#top')).toMatchObject({
      url: 'https://glimbra.example/api/x#top',
    });
    expect(await getSentRequest(new URL('/api/y', location.href))).toMatchObject({ url: '/api/y' });
    expect(await getSentRequest('/api/x', { expectedNamespace: 'guest' })).toMatchObject({
      expectedNamespace: 'guest',
    });
  });

  test('takes method, headers and body from a request object unless the options contain them', async () => {
    const request = () =>
      new Request('/api/x', {
        method: 'PUT',
        headers: { 'X-One': 'request', 'X-Two': 'request' },
        body: new Blob(['abc'], { type: 'image/png' }),
      });
    // `Headers` joins the two spellings in the options to "a, b". That value then replaces the
    // request's own `x-one`, while `x-two` remains because the options don't have it.
    // `toMatchObject` leaves room for the content type that `Request` adds for a blob.
    expect(
      await getSentRequest(request(), {
        headers: [
          ['x-one', 'a'],
          ['X-One', 'b'],
        ],
      }),
    ).toMatchObject({
      method: 'PUT',
      headers: { 'x-one': 'a, b', 'x-two': 'request' },
      body: { kind: 'binary', data: bytes(97, 98, 99), contentType: 'image/png' },
    });
    // An empty string isn't null, so it overrides the request's blob instead of falling back to
    // it, and is then encoded as `empty`.
    expect(await getSentRequest(request(), { method: 'patch', body: '' })).toMatchObject({
      method: 'patch',
      body: { kind: 'empty' },
    });
    // `copyBody` checks for a body first. Reading a blob regardless would give an empty `Blob`,
    // which is truthy and would be sent as `binary`.
    expect(await getSentRequest(new Request('/api/x', { method: 'POST' }))).toMatchObject({ body: { kind: 'empty' } });
  });

  const form = new FormData();
  form.append('size', '1024');
  form.append('image', new File([bytes(1)], 'a.png', { type: 'image/png' }));
  // Has neither a name nor a type, to reach both fallbacks. It also repeats the field name: both
  // images must arrive, in this order.
  form.append('image', new File([bytes(2)], ''));

  test.for<[string, BodyInit | null, RemoteApiRequestBody]>([
    ['nothing', null, { kind: 'empty' }],
    ['an empty text', '', { kind: 'empty' }],
    ['a text', '{}', { kind: 'text', text: '{}' }],
    ['parameters', new URLSearchParams({ a: '1 2' }), { kind: 'text', text: 'a=1+2' }],
    [
      'a blob',
      new Blob([bytes(1)], { type: 'image/png' }),
      { kind: 'binary', data: bytes(1), contentType: 'image/png' },
    ],
    ['a blob without a type', new Blob([bytes(1)]), { kind: 'binary', data: bytes(1) }],
    ['a buffer', bytes(1, 2).buffer, { kind: 'binary', data: bytes(1, 2) }],
    ['a part of a buffer', bytes(1, 2, 3).subarray(1, 2), { kind: 'binary', data: bytes(2) }],
    [
      'a form',
      form,
      {
        kind: 'formData',
        fields: [
          { kind: 'text', name: 'size', value: '1024' },
          { kind: 'file', name: 'image', fileName: 'a.png', mimeType: 'image/png', data: bytes(1) },
          { kind: 'file', name: 'image', fileName: 'upload.bin', mimeType: 'application/octet-stream', data: bytes(2) },
        ],
      },
    ],
  ])('carries %s', async ([, body, encoded]) => {
    // `toStrictEqual` tells a missing key from an undefined one, so a blob without a type must
    // have no `contentType` at all.
    expect((await getSentRequest('/api/x', { method: 'POST', body }))?.body).toStrictEqual(encoded);
  });
});

describe('the response', () => {
  test('has the status, headers and body that the host returns', async () => {
    installFakeBridge({
      ...signedIn,
      'api.request': { ...sampleResponse({ error: 'no' }, 402), statusText: 'Payment Required' },
    });
    const response = await universalFetch('/api/x');
    expect([response.ok, response.status, response.statusText]).toEqual([false, 402, 'Payment Required']);
    expect(response.headers.get('content-type')).toBe('application/json');
    expect(await response.json()).toEqual({ error: 'no' });
  });

  // `Response` throws if it gets any body with these statuses, even one of zero bytes as here.
  // `toResponse` has to replace the host's data with null.
  test.for([204, 205, 304])('with status %i has no body', async (status) => {
    installFakeBridge({ ...signedIn, 'api.request': sampleResponse('', status) });
    const response = await universalFetch('/api/x');
    expect([response.status, response.body, await response.text()]).toEqual([status, null, '']);
  });

  test("fails with the host's own message", async () => {
    installFakeBridge({
      ...signedIn,
      'api.request': () => {
        throw new Error('Desktop account changed during sync');
      },
    });
    await expect(universalFetch('/api/x')).rejects.toThrow(new Error('Desktop account changed during sync'));
  });
});

describe('an abort', () => {
  test('before the request keeps it from reaching the host', async () => {
    const host = installFakeBridge(signedIn);
    // The promise rejects with the signal's reason itself, here a plain string, so `toBe` is used
    // instead of `toThrow`.
    await expect(universalFetch('/api/x', { signal: AbortSignal.abort('left') })).rejects.toBe('left');
    // Without a signal in the options, the one of the request object counts.
    await expect(universalFetch(new Request('/api/x', { signal: AbortSignal.abort() }))).rejects.toThrow('aborted');
    // The first check comes before the status is read, so not even that call is recorded.
    expect(host.log).toEqual([]);

    const control = new AbortController();
    // Aborts while the status is being read. The check after the request has been built must catch
    // this, so the log ends with `app.getStatus`.
    host.respond('app.getStatus', () => {
      control.abort('left');
      return sampleStatus();
    });
    await expect(universalFetch('/api/x', { signal: control.signal })).rejects.toBe('left');
    expect(host.log).toEqual(['app.getStatus']);
  });

  test('during the request takes effect when the response arrives', async () => {
    const control = new AbortController();
    installFakeBridge({
      ...signedIn,
      'api.request': () => {
        // By now the host has the request, and the abort isn't passed on to it. The check after
        // the response only keeps the result from the caller.
        control.abort('left');
        return sampleResponse({});
      },
    });
    await expect(universalFetch('/api/x', { signal: control.signal })).rejects.toBe('left');
  });
});

test('outside the application, requests use plain fetch', async () => {
  const response = new Response('page');
  const fetch = vi.spyOn(window, 'fetch').mockResolvedValue(response);
  const options = { method: 'POST', expectedNamespace: 'guest' };
  expect(await universalFetch('/api/x', options)).toBe(response);
  // With no page session set, the options reach `fetch` unchanged, including `expectedNamespace`.
  // Only `responseTimeoutMs` is taken out.
  expect(fetch).toHaveBeenCalledWith('/api/x', options);
  fetch.mockRestore();
  expect(await getDesktopStatus()).toBeNull();
});

test('outside the application, a response that takes too long counts as a lost connection', async () => {
  // Never resolves, and rejects only with the reason of the signal it receives. The error below
  // can therefore only come from the timer in `fetchWithTimeout`.
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(
    (_, options) =>
      new Promise((_resolve, reject) => {
        options?.signal?.addEventListener('abort', () => reject(options.signal?.reason));
      }),
  );
  await expect(universalFetch('/api/x', { responseTimeoutMs: 1 })).rejects.toThrow(new TypeError('Failed to fetch'));
  fetch.mockRestore();
});

test('links to the public site are absolute', () => {
  expect(getDesktopPublicUrl('/download?a=1')).toBe('https://glimbra.example/download?a=1');
  expect(getDesktopPublicUrl('https://other.example/x')).toBe('https://other.example/x');
});

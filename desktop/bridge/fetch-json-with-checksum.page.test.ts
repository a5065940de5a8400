/*
 * Sends bodies through `fetchJsonWithChecksum` into a fake host and compares the request that the
 * host recorded. `getSentRequest` carries the whole path: it installs the host, sends once and
 * returns the recorded request, so the tests see the headers and body after `universalFetch` has
 * encoded them. The table covers how a body becomes text, and the last test covers whose headers
 * win.
 */
import { expect, test } from 'vitest';
import { type ChecksumFetchOptions, fetchJsonWithChecksum } from './fetch-json-with-checksum.page';
import { installFakeBridge } from './testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from './testing/samples.page';

async function getSentRequest(options: ChecksumFetchOptions) {
  // `universalFetch` asks for the status before it sends, so both calls need a response here.
  const host = installFakeBridge({ 'app.getStatus': sampleStatus(), 'api.request': sampleResponse({}) });
  await fetchJsonWithChecksum('/api/x', options);
  return host.calls('api.request')[0]?.[0];
}

const EMPTY = 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855';
/**
 * Shared by two rows: an object is turned into JSON before hashing, so it must give the same
 * checksum as its own JSON text.
 */
const OBJECT = 'b3a092a6af48807fa9482b2ee140105575daa26d5b24b3c0e60a7e2dee6683b1';

test.for<[string, ChecksumFetchOptions, object, string]>([
  ['no body', { method: 'POST' }, { kind: 'empty' }, EMPTY],
  ['an empty text', { method: 'POST', body: '' }, { kind: 'empty' }, EMPTY],
  ['an object', { method: 'POST', body: { a: 'é' } }, { kind: 'text', text: '{"a":"é"}' }, OBJECT],
  ['the same object as JSON text', { method: 'POST', body: '{"a":"é"}' }, { kind: 'text', text: '{"a":"é"}' }, OBJECT],
  [
    'false',
    { method: 'POST', body: false },
    { kind: 'text', text: 'false' },
    'fcbcf165908dd18a9e49f7ff27810176db8e9f63b4352213741664245224f8aa',
  ],
])("sends the checksum of the body's text with %s", async ([, options, body, checksum]) => {
  // Read before sending, because the header takes its time from the same clock during the call and
  // so can't be lower.
  const before = Date.now();
  const request = await getSentRequest(options);
  expect(request?.body).toEqual(body);
  expect(request?.headers['x-request-checksum']).toBe(checksum);
  // Most services refuse a request that declares JSON but contains none.
  expect(request?.headers['content-type']).toBe(request?.body.kind === 'empty' ? undefined : 'application/json');
  expect(Number(request?.headers['x-request-timestamp'])).toBeGreaterThanOrEqual(before);
});

test("the caller's headers replace our own, in any case", async () => {
  // The names differ from ours in case on purpose. If both spellings were kept, `Headers` would
  // join them to "application/json, text/plain".
  const headers = { 'content-type': 'text/plain', 'X-Request-Timestamp': '1', 'X-More': 'yes' };
  expect((await getSentRequest({ body: 'a', headers, method: 'POST' }))?.headers).toMatchObject({
    'content-type': 'text/plain',
    'x-request-timestamp': '1',
    'x-more': 'yes',
  });
});

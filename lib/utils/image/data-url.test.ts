/*
 * Base64 is decoded without `fetch`, other data URLs go through it, and both must give equal types
 * and texts.
 */
import { expect, test } from 'vitest';
import { fetchFile } from './data-url';

test.each([
  ['in base64', 'data:image/png;base64,SGVsbG8='],
  ['in base64 with a fragment', 'data:image/png;base64,SGVsbG8=#first'],
  ['in plain text', 'data:image/png,Hello'],
])('reads a data URL %s', async (_, url) => {
  const file = await fetchFile(url);
  expect([file.type, await file.text()]).toEqual(['image/png', 'Hello']);
});

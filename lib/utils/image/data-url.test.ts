import { expect, test } from 'vitest';
import { fetchFile } from './data-url';

test.each([
  ['base64', 'data:image/png;base64,SGVsbG8='],
  ['base64 with a mark at its end', 'data:image/png;base64,SGVsbG8=#first'],
  ['plain', 'data:image/png,Hello'],
])('reads a data URL: %s', async (_, address) => {
  const file = await fetchFile(address);
  expect([file.type, await file.text()]).toEqual(['image/png', 'Hello']);
});

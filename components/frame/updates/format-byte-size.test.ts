/*
 * Checks empty and invalid input, the step at 1024, the rounding from ten on and GB as the largest
 * unit.
 */
import { expect, test } from 'vitest';
import { formatByteSize } from './format-byte-size';

test.each([
  [0, '0 B'],
  [-5, '0 B'],
  [Number.NaN, '0 B'],
  [512, '512 B'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [10240, '10 KB'],
  [1024 ** 2, '1.0 MB'],
  [5 * 1024 ** 3, '5.0 GB'],
  [5 * 1024 ** 4, '5120 GB'],
])('%d bytes are %s', (bytes, text) => {
  expect(formatByteSize(bytes)).toBe(text);
});

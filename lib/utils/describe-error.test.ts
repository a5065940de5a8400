import { expect, test } from 'vitest';
import { describeError } from './describe-error';

test.each([
  [new TypeError('Disk full'), 'Disk full'],
  ['Canceled', 'Canceled'],
  [404, 'An unknown error occurred'],
  [{ code: 1 }, 'An unknown error occurred'],
  [undefined, 'An unknown error occurred'],
])('%o is told as "%s"', (value, text) => {
  expect(describeError(value)).toBe(text);
});

import { expect, test } from 'vitest';
import { describeError, describeServiceFailure } from './describe-error';

test.each([
  [new TypeError('Disk full'), 'Disk full'],
  ['Canceled', 'Canceled'],
  [404, 'An unknown error occurred'],
  [{ code: 1 }, 'An unknown error occurred'],
  [undefined, 'An unknown error occurred'],
])('describes the error "%s" as "%s"', (value, text) => {
  expect(describeError(value)).toBe(text);
});

test.each([
  [new TypeError('fetch failed'), 'offline'],
  ['Failed to fetch', 'offline'],
  ['terminated', 'offline'],
  [parse('<html>'), 'trouble'],
  [parse('{"half').message, 'trouble'],
  [new Error(''), 'trouble'],
  [new Error('Out of paint'), 'Out of paint'],
])('describes the service failure "%s" as "%s"', (error, text) => {
  expect(describeServiceFailure(error, { network: 'offline', serverError: 'trouble' })).toBe(text);
});

function parse(text: string): Error {
  try {
    return JSON.parse(text);
  } catch (error) {
    return error as Error;
  }
}

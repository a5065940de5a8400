/*
 * Follows one turn from taking through refusal to release, then makes the lock request throw.
 */
import { expect, test, vi } from 'vitest';
import { takeTurn } from './take-turn';

test('only one caller has the turn at a time, but without locks every caller gets one', async () => {
  const end = await takeTurn('a');
  expect(end).not.toBeNull();
  expect(await takeTurn('a')).toBeNull();
  (await takeTurn('b'))?.();
  end?.();
  await expect.poll(() => takeTurn('a')).not.toBeNull();
  vi.spyOn(navigator.locks, 'request').mockImplementation(() => {
    throw new DOMException('Site data are blocked', 'SecurityError');
  });
  // The polled turn was never ended, so only the fallback can succeed here.
  expect(await takeTurn('a')).not.toBeNull();
});

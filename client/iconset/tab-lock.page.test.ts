/*
 * Checks in a real browser's lock manager that a name excludes only callers of that name.
 */
import { expect, test, vi } from 'vitest';
import { acquireTabLock } from './tab-lock';

test('only one caller at a time gets the lock, but every caller succeeds where the browser has no locks', async () => {
  const end = await acquireTabLock('a');
  expect(end).not.toBeNull();
  expect(await acquireTabLock('a')).toBeNull();
  (await acquireTabLock('b'))?.();
  end?.();
  // Polled because the browser frees the lock asynchronously, some time after `end` returns.
  await expect.poll(() => acquireTabLock('a')).not.toBeNull();
  vi.spyOn(navigator.locks, 'request').mockImplementation(() => {
    throw new DOMException('Site data are blocked', 'SecurityError');
  });
  expect(await acquireTabLock('a')).not.toBeNull();
});

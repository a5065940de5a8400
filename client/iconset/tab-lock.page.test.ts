import { expect, test, vi } from 'vitest';
import { acquireTabLock } from './tab-lock';

test('only one caller has the turn at a time, but without locks every caller gets one', async () => {
  const end = await acquireTabLock('a');
  expect(end).not.toBeNull();
  expect(await acquireTabLock('a')).toBeNull();
  (await acquireTabLock('b'))?.();
  end?.();
  await expect.poll(() => acquireTabLock('a')).not.toBeNull();
  vi.spyOn(navigator.locks, 'request').mockImplementation(() => {
    throw new DOMException('Site data are blocked', 'SecurityError');
  });
  expect(await acquireTabLock('a')).not.toBeNull();
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { toast, useToast } from './toast';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

async function watch() {
  const { result, act } = await renderHook(() => useToast());
  return {
    dismiss: (id?: string) => act(() => result.current.dismiss(id)),
    listed: () => result.current.toasts.map(({ id, title, open }) => ({ id, title, open })),
    after: (milliseconds: number) => act(() => vi.advanceTimersByTime(milliseconds)),
  };
}

test('a new toast replaces the previous one, whose timers then have no effect', async () => {
  const { listed, after } = await watch();
  expect(toast({ title: 'First' }).id).toBe('1');
  await after(3000);
  const second = toast({ title: 'Second' });
  await after(4999);
  expect(listed()).toEqual([{ id: '2', title: 'Second', open: true }]);
  await after(1);
  expect(listed()).toEqual([{ id: second.id, title: 'Second', open: false }]);
  await after(4999);
  expect(listed()).toHaveLength(1);
  await after(1);
  expect(listed()).toEqual([]);
});

test.each([0, -1, Number.POSITIVE_INFINITY, Number.NaN])(
  'a toast with a duration of %s ms stays open',
  async (duration) => {
    const { listed, after } = await watch();
    const { dismiss } = toast({ title: 'Stays', duration });
    await after(600_000);
    expect(listed()).toMatchObject([{ title: 'Stays', open: true }]);
    dismiss();
  },
);

test('a toast that is dismissed twice is removed once, timed from the first call', async () => {
  const { dismiss, listed, after } = await watch();
  const { id, update } = toast({ title: 'Saving' });
  update({ title: 'Saved' });
  await dismiss(id);
  await after(4000);
  await dismiss();
  expect(listed()).toEqual([{ id, title: 'Saved', open: false }]);
  await after(1000);
  expect(listed()).toEqual([]);
});

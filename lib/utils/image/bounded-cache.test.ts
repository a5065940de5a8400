/*
 * Runs the cache under fake timers, so `Date.now()` and `setTimeout` only move when a test
 * advances them. The tests fill a fresh cache, then read what is left through `get`, `getStats` or
 * the number of pending timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BoundedCache } from './bounded-cache';

const limits = { maxEntries: 3, maxBytes: 100, ttlMs: 1000 };

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('evicts the least recently used entry when there are too many', () => {
  const cache = new BoundedCache<number>({ ...limits, maxEntries: 2 });
  cache.set('a', 1, 1);
  cache.set('b', 2, 1);
  // Reading moves 'a' behind 'b', which makes 'b' the oldest entry when 'c' needs room.
  cache.get('a');
  cache.set('c', 3, 1);
  expect([cache.get('a'), cache.get('b'), cache.get('c')]).toEqual([1, undefined, 3]);
});

test('evicts old entries until the bytes of a new one fit', () => {
  const cache = new BoundedCache<number>(limits);
  cache.set('a', 1, 40);
  cache.set('b', 2, 40);
  // 80 + 70 and then 40 + 70 both exceed 100, so both old entries have to go.
  cache.set('c', 3, 70);
  expect(cache.getStats()).toEqual({ size: 1, bytes: 70, ...limits });
});

// `set` deletes the key before it checks the size, so a refused value never leaves a stale one.
test.each([101, -1, Number.NaN, Number.POSITIVE_INFINITY])(
  'refuses a value of %d bytes, and drops the earlier value',
  (bytes) => {
    const cache = new BoundedCache<number>(limits);
    cache.set('a', 1, 10);
    cache.set('a', 2, bytes);
    expect(cache.get('a')).toBeUndefined();
    expect(cache.getStats()).toMatchObject({ size: 0, bytes: 0 });
  },
);

test('counts a lifetime from the last store, however often an entry is read', () => {
  const cache = new BoundedCache<number>(limits);
  cache.set('a', 1, 0);
  vi.advanceTimersByTime(600);
  expect(cache.get('a')).toBe(1);
  cache.set('b', 2, 10);
  // At 1000 ms the timer removes 'a' and starts again for 'b', which lasts until 1600.
  vi.advanceTimersByTime(400);
  expect(cache.getStats()).toMatchObject({ size: 1, bytes: 10 });
  vi.advanceTimersByTime(600);
  expect(cache.getStats()).toMatchObject({ size: 0, bytes: 0 });
});

test('has one timer while it has entries, and none afterwards', () => {
  const cache = new BoundedCache<number>(limits);
  cache.set('a', 1, 1);
  cache.set('b', 2, 1);
  expect(vi.getTimerCount()).toBe(1);
  cache.deleteMatching((key) => key === 'a' || key === 'b');
  expect(vi.getTimerCount()).toBe(0);
  cache.set('c', 3, 1);
  expect(vi.getTimerCount()).toBe(1);
  cache.clear();
  expect(vi.getTimerCount()).toBe(0);
});

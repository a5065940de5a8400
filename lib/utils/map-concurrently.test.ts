import { expect, test } from 'vitest';
import { mapConcurrently } from './map-concurrently';

test('respects the limit, keeps the order, and starts nothing after a failure', async () => {
  let running = 0;
  let maxRunning = 0;
  const started: number[] = [];
  const work = async (item: number) => {
    started.push(item);
    maxRunning = Math.max(maxRunning, ++running);
    await new Promise((resolve) => setTimeout(resolve, item));
    running--;
    if (item === 7) throw new Error('Seven');
    return item * 2;
  };
  expect(await mapConcurrently([9, 1, 5, 3], 2, work)).toEqual([18, 2, 10, 6]);
  expect(maxRunning).toBe(2);
  started.length = 0;
  await expect(mapConcurrently([20, 7, 1, 2, 3], 2, work)).rejects.toThrow('Seven');
  await new Promise((resolve) => setTimeout(resolve, 40));
  expect(started).toEqual([20, 7]);
});

/*
 * Checks how the history records steps, moves between them and drops old ones, by number and by
 * memory. Brightness serves as a mark that tells entries apart, and most entries share one tiny
 * image, so that memory plays a part only where a test sets a limit.
 */
import { expect, test } from 'vitest';
import { NO_ADJUSTMENTS } from '@/lib/image-tools/adjustments';
import type { StripImage } from '@/lib/image-tools/strip-image';
import { type EditHistory, isAtStart, NO_HISTORY, recordEntry, stepThrough } from './edit-history';

const createImage = (bytes = 4): StripImage => ({ width: 1, height: 1, strips: [new Uint8ClampedArray(bytes)] });
const initial = createImage();
const record = (history: EditHistory, imageData: StripImage, brightness = 100, maxBytes?: number) =>
  recordEntry(history, { imageData, adjustments: { ...NO_ADJUSTMENTS, brightness } }, initial, maxBytes);
const start = record(NO_HISTORY, initial);

/**
 * Steps back until `stepThrough` returns null, counting the steps on the way.
 */
function undoAll(history: EditHistory): [steps: number, oldest: EditHistory] {
  const earlier = stepThrough(history, -1);
  if (!earlier) return [0, history];
  const [steps, oldest] = undoAll(earlier);
  return [steps + 1, oldest];
}

test('keeps the newest fifty entries, and the oldest of those does not count as the original', () => {
  let history = start;
  // Adds brightness 101 to 160 after the first 100, which makes 61 entries.
  for (let step = 1; step <= 60; step++) history = record(history, initial, 100 + step);
  const [steps, oldest] = undoAll(history);
  // The entries 111 to 160 remain, so 49 steps lead back to the oldest. It has the original image,
  // but its brightness is changed.
  expect([steps, oldest.entries[0]?.adjustments.brightness, isAtStart(oldest, initial)]).toEqual([49, 111, false]);
  expect(isAtStart(undoAll(record(start, initial, 120))[1], initial)).toBe(true);
});

test('a new step replaces the undone ones', () => {
  // Goes back from 120 to 110, so the next record takes the place of 120.
  const undone = stepThrough(record(record(start, initial, 110), initial, 120), -1) ?? start;
  const history = record(undone, initial, 130);
  expect(history.entries.map(({ adjustments }) => adjustments.brightness)).toEqual([100, 110, 130]);
  expect(stepThrough(history, 1)).toBeNull();
});

test('drops the oldest entries when images take too much memory, but never the new one', () => {
  let history = start;
  for (let step = 0; step < 5; step++) history = record(history, createImage(100), 100, 250);
  // Two older images of 100 bytes fit into 250 bytes. The newest image doesn't count.
  expect(history.entries).toHaveLength(3);
  expect(record(history, createImage(9999), 100, 250).entries).toHaveLength(3);
  // Even a limit of 0 keeps the new entry, whose own bytes count as nothing.
  expect(record(history, createImage(9999), 100, 0).entries).toHaveLength(1);
});

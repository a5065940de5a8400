import { expect, test } from 'vitest';
import { sharpenEdges } from './crisp-edges';

const CLEAR = -1;

/** Sharpens three equal rows of greys, and returns the middle one. */
function sharpenRow(...greys: readonly number[]): readonly number[] {
  const row = greys.flatMap((grey) => (grey === CLEAR ? [0, 0, 0, 0] : [grey, grey, grey, 255]));
  const { data } = sharpenEdges({
    data: Uint8ClampedArray.from([row, row, row].flat()),
    width: greys.length,
    height: 3,
  });
  return greys.map((_, x) => (data[row.length + 4 * x + 3] ? (data[row.length + 4 * x] ?? 0) : CLEAR));
}

test.each([
  ['makes an intermediate pixel dark when the dark colour is nearer', [0, 0, 90, 200, 200], [0, 0, 0, 200, 200]],
  ['makes an intermediate pixel light when the light colour is nearer', [0, 0, 110, 200, 200], [0, 0, 200, 200, 200]],
  ['keeps a thin line', [200, 200, 90, 200, 200], [200, 200, 90, 200, 200]],
  ['keeps a gradient', [0, 8, 16, 24, 32], [0, 8, 16, 24, 32]],
  ['keeps an edge beside transparent pixels', [200, 200, 120, CLEAR, CLEAR], [200, 200, 120, CLEAR, CLEAR]],
])('%s', (_, row, sharpened) => {
  expect(sharpenRow(...row)).toEqual(sharpened);
});

import { expect, test } from 'vitest';
import { layoutIconGrid } from './grid-layout';

test.each([
  { width: 608, top: 0, columns: 5, pitch: 124, height: 2468, rows: [0, 6] },
  { width: 608, top: 1000, columns: 5, pitch: 124, height: 2468, rows: [6, 14] },
  { width: 600, top: 0, columns: 4, pitch: 153, height: 3813, rows: [0, 6] },
  { width: 608, top: -5000, columns: 5, pitch: 124, height: 2468, rows: [0, 0] },
  { width: 608, top: 9000, columns: 5, pitch: 124, height: 2468, rows: [20, 20] },
  { width: 90, top: 0, columns: 1, pitch: 102, height: 10188, rows: [0, 7] },
])('renders the rows of 100 icons near $top at a width of $width pixels', ({ width, top, rows, ...layout }) => {
  const [firstRow, endRow] = rows;
  expect(layoutIconGrid(100, { width, top, height: 480 })).toEqual({ ...layout, firstRow, endRow });
});

test('an empty section has no height', () => {
  expect(layoutIconGrid(0, { width: 600, top: 0, height: 480 }).height).toBe(0);
});

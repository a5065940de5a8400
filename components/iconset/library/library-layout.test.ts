import { expect, test } from 'vitest';
import { layOutLibrary, pickSampleCells } from './library-layout';

test('only the rows near the visible ones are rendered', () => {
  const top = layOutLibrary({ width: 300, height: 400, scrollTop: 0 }, 300);
  expect([top.columns, top.rows, top.firstRow, top.endRow]).toEqual([3, 100, 0, 7]);
  const middle = layOutLibrary({ width: 300, height: 400, scrollTop: 2000 }, 300);
  expect([middle.firstRow, middle.endRow]).toEqual([19, 28]);
  expect(layOutLibrary({ width: 40, height: 400, scrollTop: 0 }, 1).columns).toBe(1);
});

test('a set is represented by its first and last icon, and evenly spaced ones between them', () => {
  expect([pickSampleCells(1), pickSampleCells(4)]).toEqual([[0], [0, 1, 2, 3]]);
  expect(pickSampleCells(30)).toEqual([0, 4, 7, 11, 15, 18, 22, 25, 29]);
});

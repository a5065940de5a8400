import { expect, test } from 'vitest';
import { computeStyleGridLayout, fitColumnWidth } from './dock-layout';

test.each([
  [300, 3, 92],
  [328, 4, 73],
  [340, 4, 76],
  [500, 4, 116],
])('style tiles fill a width of %i px', (width, columns, columnWidth) => {
  expect(computeStyleGridLayout(width)).toEqual({ columns, columnWidth });
});

test.each([
  [650, 420, 360],
  [650, 330, 330],
  [800, 420, 380],
  [800, 400, 400],
  [1200, 420, 420],
  [400, 420, 420], // in a single column, the width isn't used
])('in a dock %i px wide, an input column of %i px is resized to %i px', (dock, before, after) => {
  expect(fitColumnWidth(before, dock)).toBe(after);
});

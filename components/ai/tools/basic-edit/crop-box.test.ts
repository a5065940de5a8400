/*
 * Checks the geometry of the crop box: where it starts, how each handle changes it, and which
 * handle a position hits. Drags and hits use the same box, whose right and bottom edges are at
 * 300.
 */
import { expect, test } from 'vitest';
import { type BasicEditCropBox, type CropHandle, createCropBox, dragCropBox, hitTestCropHandle } from './crop-box';

const box: BasicEditCropBox = { x: 100, y: 100, size: 200 };
const canvas = { width: 1000, height: 600 };
const asList = ({ x, y, size }: BasicEditCropBox) => [x, y, size];

test('the crop box starts in the middle, and is never smaller than its minimum size', () => {
  // 80% of the shorter side is 480, which leaves (1000 - 480) / 2 = 260 and (600 - 480) / 2 = 60.
  expect(asList(createCropBox(canvas))).toEqual([260, 60, 480]);
  // The minimum of 50 is larger than this image, so centring gives negative positions.
  expect(asList(createCropBox({ width: 40, height: 30 }))).toEqual([-5, -10, 50]);
});

test.each<[CropHandle, number, number, number[]]>([
  ['se', 30, 10, [100, 100, 230]],
  ['nw', -20, -5, [80, 80, 220]],
  ['ne', 30, 10, [100, 70, 230]],
  ['sw', 10, 30, [70, 100, 230]],
  ['n', 99, -20, [80, 80, 220]],
  ['s', 99, 20, [100, 100, 220]],
  ['w', -20, 99, [80, 80, 220]],
  ['e', -20, 99, [100, 100, 180]],
  ['se', -999, -999, [100, 100, 50]],
  ['move', 5000, -5000, [800, 0, 200]],
  // When dragged beyond the image's edge, the box shrinks at the opposite side.
  ['nw', -150, 0, [0, 0, 250]],
  ['se', 999, 0, [100, 100, 500]],
])('dragging the handle “%s” by (%i, %i) changes the crop box', (handle, x, y, expected) => {
  expect(asList(dragCropBox(box, handle, { x, y }, canvas))).toEqual(expected);
});

test.each<[number, number, number, CropHandle | null]>([
  [108, 92, 1, 'nw'],
  [300, 300, 1, 'se'],
  [200, 92, 1, 'n'],
  [308, 200, 1, 'e'],
  [200, 200, 1, 'move'],
  [200, 320, 1, null],
  // On an image shown at an eighth of its size, a handle covers more image pixels.
  [200, 320, 8, 's'],
])('at (%i, %i), with %i image pixels per screen pixel, the pointer hits %s', (x, y, scale, expected) => {
  // At scale 8, handles reach 12 * 8 = 96 pixels. The last point is 20 below the bottom edge, but
  // 100 from either side.
  expect(hitTestCropHandle(box, { x, y }, scale)).toBe(expected);
});

import { expect, test } from 'vitest';
import { removeSheetBackground } from './sheet-background';

type Pixel = readonly [red: number, green: number, blue: number, alpha: number];

function clear(pixels: readonly Pixel[], width: number, monochrome = false): number[][] {
  const data = new Uint8ClampedArray(pixels.flat());
  removeSheetBackground(data, width, pixels.length / width, monochrome);
  return pixels.map((_, index) => [...data.subarray(4 * index, 4 * index + 4)]);
}

test('clears white areas that touch the border, but not those inside a shape', () => {
  const [light, dark] = [[250, 250, 250, 255] as const, [20, 30, 40, 255] as const];
  const rows = ['.......', '.#####.', '.#...#.', '.#.#.#.', '.#...#.', '.#####.', '.......'];
  const cleared = clear(
    [...rows.join('')].map((cell) => (cell === '#' ? dark : light)),
    7,
  );
  const drawn = cleared.map(([, , , alpha], index) => (index % 7 === 0 ? '\n' : '') + (alpha ? '#' : '.')).join('');
  expect(drawn.trim().split('\n')).toEqual([
    '.......',
    '.#####.',
    '.#####.',
    '.#####.',
    '.#####.',
    '.#####.',
    '.......',
  ]);
});

test.each([
  [[243, 243, 243, 255], 0],
  [[242, 255, 255, 255], 255],
  [[0, 0, 0, 7], 0],
  [[0, 0, 0, 8], 8],
] as const)('a border pixel with the colour %j gets the alpha %i', (pixel, alpha) => {
  expect(clear([pixel], 1)).toEqual([[...pixel.slice(0, 3), alpha]]);
});

test.each([
  [[255, 255, 255, 255], 0],
  [[0, 0, 0, 200], 200],
  [[128, 128, 128, 255], 127],
] as const)('in a monochrome sheet, %j becomes black with the alpha %i', (pixel, alpha) => {
  expect(clear([pixel], 1, true)).toEqual([[0, 0, 0, alpha]]);
});

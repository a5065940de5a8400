import { expect, test } from 'vitest';
import type { PixelImage } from '@/lib/generator/raster/recipes';
import { createStripImage, cutSquare, joinStrips, measureStrips, replaceStrips } from './strip-image';

/** The colour of each pixel encodes its position. */
const paint = (width: number, from: number, to: number) => {
  const data = new Uint8ClampedArray(4 * width * (to - from));
  for (let pixel = 0; pixel < data.length / 4; pixel++) {
    data.set([pixel % width, from + Math.floor(pixel / width), 7, 255], 4 * pixel);
  }
  return data;
};
const create = (width = 10, height = 150) => createStripImage({ width, height }, (from, to) => paint(width, from, to));
const pixelAt = ({ data, width }: PixelImage, x: number, y: number) => [
  ...data.subarray(4 * (y * width + x)).subarray(0, 4),
];

test('returns rows unchanged', async () => {
  const image = await create();
  expect(image.strips.map(({ length }) => length / 40)).toEqual([64, 64, 22]);
  expect(await joinStrips(image)).toEqual({ width: 10, height: 150, data: paint(10, 0, 150) });
  expect((await joinStrips(image, 1, 2)).data).toEqual(paint(10, 64, 128));
});

test('shares equal strips between versions', async () => {
  const image = await create();
  const rows = await joinStrips(image, 1);
  rows.data[3] = 0;
  const edited = await replaceStrips(image, 1, rows);
  expect(edited.strips.map((strip, index) => strip === image.strips[index])).toEqual([true, false, true]);
  expect([image.strips[1]?.[3], edited.strips[1]?.[3]]).toEqual([255, 0]);
  expect(measureStrips([image, edited])).toBe(4 * 10 * (150 + 64));
  expect(measureStrips([image, edited], [image])).toBe(4 * 10 * 64);
});

test('cuts out a square that extends beyond the image on all sides', async () => {
  const image = await create(100, 90);
  const inside = await joinStrips(await cutSquare(image, { x: 10.9, y: 20.9, size: 66.9 }));
  expect([inside.width, inside.height, pixelAt(inside, 0, 0), pixelAt(inside, 65, 65)]).toEqual([
    66,
    66,
    [10, 20, 7, 255],
    [75, 85, 7, 255],
  ]);
  const small = await create(3, 2);
  const outside = await joinStrips(await cutSquare(small, { x: -1, y: -1, size: 5 }));
  expect([pixelAt(outside, 0, 0), pixelAt(outside, 1, 1), pixelAt(outside, 3, 2), pixelAt(outside, 4, 2)]).toEqual([
    [0, 0, 0, 0],
    [0, 0, 7, 255],
    [2, 1, 7, 255],
    [0, 0, 0, 0],
  ]);
});

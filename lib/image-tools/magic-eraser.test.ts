import { expect, test } from 'vitest';
import type { PixelImage } from '@/lib/generator/raster/recipes';
import {
  eraseInPlace,
  featherErasedEdges,
  floodFillErase,
  imageDataDiffers,
  lassoErase,
  type Point,
  rectangleErase,
} from './magic-eraser';
import { handleMagicEraserRequest, type MagicEraserRequest } from './magic-eraser-messages';

const paint = (
  width: number,
  height: number,
  colorAt: (x: number, y: number) => readonly number[] = () => [9, 9, 9],
) => {
  const data = new Uint8ClampedArray(4 * width * height).fill(255);
  for (let pixel = 0; pixel < width * height; pixel++) {
    data.set(colorAt(pixel % width, Math.floor(pixel / width)), 4 * pixel);
  }
  return { width, height, data };
};

/** Draws each row's alpha: "." for transparent pixels, "#" for opaque ones, "+" for others. */
const draw = ({ data, width, height }: PixelImage) =>
  Array.from({ length: height }, (_, y) =>
    Array.from({ length: width }, (_, x) => {
      const alpha = data[4 * (y * width + x) + 3];
      return alpha === 0 ? '.' : alpha === 255 ? '#' : '+';
    }).join(''),
  );

const listErased = (image: PixelImage) =>
  draw(image).flatMap((row, y) => [...row].flatMap((mark, x) => (mark === '.' ? [`${x} ${y}`] : [])));

test('erases pixels of one colour that are connected along their edges, in a new image', () => {
  const image = paint(5, 3, (x, y) => (x < 2 === y < 2 ? [10, 10, 10] : [200, 0, 0]));
  const original = image.data.slice();
  expect(draw(floodFillErase(image, 0, 0, 0))).toEqual(['..###', '..###', '#####']);
  expect(image.data).toEqual(original);
  expect(draw(floodFillErase(paint(3, 2), 1, 1, 0, 5))).toEqual(['...', '...']);
  expect(draw(floodFillErase(image, -1, 0, 255))).toEqual(draw(image));
});

test('applies the tolerance to all three channels together', () => {
  const colors = [
    [0, 0, 0],
    [10, 10, 10],
    [10, 10, 11],
  ];
  expect(
    draw(
      floodFillErase(
        paint(3, 1, (x) => colors[x] ?? []),
        0,
        0,
        10,
      ),
    ),
  ).toEqual(['..#']);
});

test('accepts any two opposite corners of a rectangle, even outside the image', () => {
  const erased = listErased(rectangleErase(paint(16, 30), 10.7, 20.2, 3.1, 5.9, 0));
  expect([erased.length, erased[0], erased.at(-1)]).toEqual([8 * 16, '3 5', '10 20']);
  expect(draw(rectangleErase(paint(3, 2), 1, 1, 99, 99, 0))).toEqual(['###', '#..']);
  expect(draw(rectangleErase(paint(2, 1), 5, 5, 9, 9))).toEqual(['##']);
});

test('keeps the centre when the lasso line crosses itself to form a star', () => {
  const star: Point[] = [0, 2, 4, 1, 3].map((corner) => {
    const angle = (2 * Math.PI * corner) / 5 - Math.PI / 2;
    return { x: 10 + 10 * Math.cos(angle), y: 10 + 10 * Math.sin(angle) };
  });
  const rows = draw(lassoErase(paint(21, 21), star, 0));
  expect([rows[10]?.[10], rows[3]?.[10], rows[0]?.[0]]).toEqual(['#', '.', '#']);
});

test('fades edges by their distance to the erased area, but not at the border of the image', () => {
  const alphas = (image: PixelImage) => Array.from({ length: image.width }, (_, x) => image.data[4 * x + 3]);
  expect(alphas(rectangleErase(paint(8, 1), 0, 0, 2, 0, 2))).toEqual([0, 0, 0, 128, 255, 255, 255, 255]);
  const erased = new Uint8Array(8).fill(1, 0, 3);
  expect(alphas(featherErasedEdges(paint(8, 1), erased, 4))).toEqual([128, 64, 0, 64, 128, 191, 255, 255]);
  expect(alphas(featherErasedEdges(paint(8, 1), erased, 0))).toEqual(Array(8).fill(255));
});

/** A simple reference implementation, pixel by pixel. */
function eraseSlowly({ data, width, height }: PixelImage, start: Point, tolerance: number): string[] {
  const color = (x: number, y: number) => data.subarray(4 * (y * width + x), 4 * (y * width + x) + 3);
  const seen = new Set<string>();
  const erased: string[] = [];
  const stack = [start];
  for (let point = stack.pop(); point; point = stack.pop()) {
    const { x, y } = point;
    if (x < 0 || y < 0 || x >= width || y >= height || seen.has(`${x} ${y}`)) continue;
    seen.add(`${x} ${y}`);
    const distance = color(x, y).reduce(
      (sum, level, i) => sum + Math.abs(level - (color(start.x, start.y)[i] ?? 0)),
      0,
    );
    if (distance > 3 * tolerance) continue;
    erased.push(`${x} ${y}`);
    stack.push({ x: x + 1, y }, { x: x - 1, y }, { x, y: y + 1 }, { x, y: y - 1 });
  }
  return erased.sort();
}

function isInside(points: readonly Point[], x: number, y: number): boolean {
  let inside = false;
  for (const [i, { x: xi, y: yi }] of points.entries()) {
    const { x: xj, y: yj } = points.at(i - 1) ?? { x: 0, y: 0 };
    if (yi > y !== yj > y && x < ((xj - xi) * (y - yi)) / (yj - yi) + xi) inside = !inside;
  }
  return inside;
}

test('matches the reference implementation for mazes and scribbles', () => {
  let state = 7;
  const random = (limit: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
  for (let round = 0; round < 60; round++) {
    const maze = paint(23, 17, () => (random(5) < 3 ? [random(8), 0, 0] : [90, 90, 90]));
    const start = { x: random(23), y: random(17) };
    expect(listErased(floodFillErase(maze, start.x, start.y, 2)).sort()).toEqual(eraseSlowly(maze, start, 2));

    const scribble = Array.from({ length: 3 + random(9) }, () => ({ x: random(300) / 10 - 3, y: random(23) - 3 }));
    const expected = draw(paint(23, 17)).flatMap((row, y) =>
      [...row].flatMap((_, x) => (isInside(scribble, x, y) ? [`${x} ${y}`] : [])),
    );
    expect(listErased(lassoErase(paint(23, 17), scribble, 0))).toEqual(expected);
  }
});

test('reports whether an erasure may have changed the image', () => {
  const clear = () => paint(3, 3, () => [9, 9, 9, 0]);
  expect(eraseInPlace(clear(), { type: 'floodFill', startX: 0, startY: 0, tolerance: 0 })).toBe(false);
  expect(eraseInPlace(clear(), { type: 'rectangle', x1: 0, y1: 0, x2: 2, y2: 2 })).toBe(true);
  expect(
    eraseInPlace(paint(3, 3), {
      type: 'lasso',
      points: [
        { x: 0, y: 0 },
        { x: 2, y: 2 },
      ],
    }),
  ).toBe(false);
  expect(imageDataDiffers(clear(), paint(3, 3))).toBe(true);
  expect(imageDataDiffers(clear(), clear())).toBe(false);
});

test('responds to an unknown request with an error', () => {
  const request = { type: 'blur', imageData: paint(1, 1) } as unknown as MagicEraserRequest;
  expect(handleMagicEraserRequest(request)).toEqual({ type: 'error', message: 'Unknown request type' });
});

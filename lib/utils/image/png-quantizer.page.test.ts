/*
 * Runs the quantizer on pictures painted in a canvas and judges it by the decoded pixels as well
 * as by the file. Most tests paint a picture, pass its blob through `quantizePNG` or
 * `batchQuantizePNG`, and read the result back with `readPixels`. The tests share only the helpers
 * at the top. The one that silences `console.error` restores it as its last step.
 */
import { expect, test, vi } from 'vitest';
import { paintImage, readPixels } from '@/lib/testing/test-images';
import { batchQuantizePNG, isQuantizationAvailable, quantizePNG } from './png-quantizer';

const PALETTE = 3;

const paint = async (size: number, draw: (context: CanvasRenderingContext2D) => void = () => {}) =>
  (await fetch(paintImage(size, size, draw))).blob();

/**
 * Byte 25 of a PNG is its colour type: 8 bytes of signature, 8 for the length and type of the
 * first chunk, 4 each for width and height, and 1 for the bit depth come before it.
 */
const readColorType = async (file: Blob) => new Uint8Array(await file.arrayBuffer())[25];

function paintGradient(context: CanvasRenderingContext2D): void {
  const { width } = context.canvas;
  const gradient = context.createLinearGradient(0, 0, width, width);
  gradient.addColorStop(0, 'rgb(255, 120, 0)');
  gradient.addColorStop(1, 'rgb(120, 0, 255)');
  context.fillStyle = gradient;
  // 7 radians are more than a full turn, so this closes the circle.
  context.arc(width / 2, width / 2, width / 2, 0, 7);
  context.fill();
}

test('makes a smaller palette image that looks the same', async () => {
  const file = await paint(256, paintGradient);
  const reduced = await quantizePNG(file);
  expect([reduced.type, await readColorType(reduced)]).toEqual(['image/png', PALETTE]);
  expect(reduced.size).toBeLessThan(file.size / 2);
  const [before, after] = await Promise.all([readPixels(file), readPixels(reduced)]);
  expect(after).toMatchObject({ width: 256, height: 256 });
  // These points run from the lower left corner to the upper right one, so they lie outside the
  // circle as well as in it.
  for (let position = 0; position < 256; position += 5) {
    for (const [channel, value] of after.at(position, 255 - position).entries()) {
      expect(Math.abs(value - (before.at(position, 255 - position)[channel] ?? 0))).toBeLessThan(12);
    }
  }
});

test.each([2, 5, 16, 200])('keeps %d colours exactly', async (count) => {
  // The third channel is the index itself, so no two colours are equal. Index 3 gives 111, 47, 3,
  // since 303 % 256 is 47.
  const colors = Array.from({ length: count }, (_, index) => [(index * 37) % 256, (index * 101) % 256, index, 255]);
  const file = await paint(32, (context) => {
    for (let pixel = 0; pixel < 1024; pixel++) {
      context.fillStyle = `rgb(${colors[pixel % count]?.slice(0, 3)})`;
      context.fillRect(pixel % 32, Math.floor(pixel / 32), 1, 1);
    }
  });
  const pixels = await readPixels(await quantizePNG(file));
  const shown = Array.from({ length: 1024 }, (_, pixel) => pixels.at(pixel % 32, Math.floor(pixel / 32)));
  expect(shown).toEqual(Array.from({ length: 1024 }, (_, pixel) => colors[pixel % count]));
});

test('returns a file unchanged when it cannot reduce it, and logs the reason', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const gradient = await paint(64, paintGradient);
  // The 3 × 3 picture has to come first, because its error is looked up below as the first one
  // logged.
  const files = [await paint(3), new Blob([]), new Blob(['no picture'], { type: 'image/png' }), gradient];
  for (const file of files) {
    expect(await quantizePNG(file, { minQuality: 95, maxColors: 4 })).toBe(file);
  }
  expect(log.mock.calls.map(([text]) => text)).toEqual(files.map(() => 'PNG quantization failed:'));
  expect(log.mock.calls[0]?.[1]).toEqual(new Error('Image too small for quantization'));
  log.mockRestore();
});

test('uses at most the given number of colours', async () => {
  const file = await quantizePNG(await paint(64, paintGradient), { maxColors: 8 });
  const pixels = await readPixels(file);
  // A set compares arrays by identity, so each pixel is joined to a string.
  const colors = new Set(Array.from({ length: 4096 }, (_, pixel) => pixels.at(pixel % 64, pixel >> 6).join()));
  expect(colors.size).toBeLessThanOrEqual(8);
});

test('returns many files in the order of the input', async () => {
  // Twelve files are more than two groups of five, so the order is also checked from one group to
  // the next.
  const sizes = [9, 8, 7, 6, 5, 4, 9, 8, 7, 6, 5, 4];
  const reduced = await batchQuantizePNG(await Promise.all(sizes.map((size) => paint(size))));
  expect(await Promise.all(reduced.map(async (file) => (await readPixels(file)).width))).toEqual(sizes);
  expect(await isQuantizationAvailable()).toBe(true);
});

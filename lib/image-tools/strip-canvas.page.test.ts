import { expect, test } from 'vitest';
import { paintImage, readPixels } from '@/lib/testing/test-images';
import { NO_ADJUSTMENTS } from './adjustments';
import { Overview } from './overview';
import { cropStripImage, readStripImage, writePng } from './strip-canvas';
import { joinStrips, replaceStrips, type StripImage } from './strip-image';

const load = async (url: string) => readStripImage(await (await fetch(url)).blob());

test('writes an image unchanged, or with adjusted colours', async () => {
  const image = await load(
    paintImage(30, 100, (context) => {
      context.fillStyle = '#102030';
      context.fillRect(0, 70, 30, 30);
    }),
  );
  const plain = await readPixels(await writePng(image, NO_ADJUSTMENTS));
  expect([plain.width, plain.height, plain.at(5, 69), plain.at(5, 70)]).toEqual([
    30,
    100,
    [0, 0, 0, 0],
    [16, 32, 48, 255],
  ]);
  const bright = await readPixels(await writePng(image, { ...NO_ADJUSTMENTS, brightness: 200 }));
  expect(bright.at(5, 99)).toEqual([32, 64, 96, 255]);
});

test('renders an SVG at least as large as an icon needs, up to a limit', async () => {
  const draw = (size: string) =>
    `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" ${size}><path d="M0 0H12V24H0z"/><foreignObject/></svg>`)}`;
  const image = await load(draw('width="24" height="12"'));
  expect([image.width, image.height]).toEqual([1024, 512]);
  const { data } = await joinStrips(image, 4, 5);
  expect([511, 512].map((x) => data[4 * x + 3])).toEqual([255, 0]);
  expect((await load(draw('width="2000" height="1000"'))).width).toBe(2000);
  const huge = await load(draw('width="20000" height="2"'));
  expect([huge.width, huge.height]).toEqual([4096, 1]);
});

test('keeps an SVG sharp when it is cropped, even twice', async () => {
  const page = '<svg xmlns="http://www.w3.org/2000/svg" width="210mm" height="297mm" viewBox="0 0 210 297">';
  const image = await load(`data:image/svg+xml,${encodeURIComponent(`${page}<path d="M100 200h10v10h-10z"/></svg>`)}`);
  const millimetre = image.height / 297;
  const logo = await cropStripImage(image, { x: 95 * millimetre, y: 195 * millimetre, size: 20 * millimetre });
  const corner = await cropStripImage(logo, { x: 0, y: 0, size: 512 });
  const describeRow = ({ width, height, strips }: StripImage) => {
    const alphas = Array.from({ length: width }, (_, x) => strips[10]?.[4 * x + 3] ?? 0);
    const blurred = alphas.filter((alpha) => alpha > 0 && alpha < 255).length;
    return { width, height, shown: [alphas[200], alphas[600], alphas[1000]], isSharp: blurred <= 2 };
  };
  const sharp = { width: 1024, height: 1024, isSharp: true };
  expect(describeRow(logo)).toEqual({ ...sharp, shown: [0, 255, 0] });
  expect(describeRow(corner)).toEqual({ ...sharp, shown: [0, 255, 255] });
});

/** A gradient in both directions, whose alpha grows from half to full. */
function createSlope(width: number, height: number): StripImage {
  const data = new Uint8ClampedArray(4 * width * height);
  for (let pixel = 0; pixel < width * height; pixel++) {
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    data.set([(255 * x) / width, (255 * y) / height, 90, 128 + (127 * y) / height], 4 * pixel);
  }
  const strips = Array.from({ length: Math.ceil(height / 64) }, (_, index) =>
    data.slice(index * 256 * width, (index + 1) * 256 * width),
  );
  return { width, height, strips };
}

const measureDifference = (a: Uint8ClampedArray, b: Uint8ClampedArray) =>
  a.reduce((largest, value, index) => Math.max(largest, Math.abs(value - (b[index] ?? 0))), 0);

test('draws the overview without seams, even when only a part is redrawn', async () => {
  const image = createSlope(1300, 1111);
  const overview = new Overview();
  const drawn = overview.draw(image, 500);
  expect([drawn.width, drawn.height]).toEqual([512, 438]);
  const row = 4 * 512;
  expect(measureDifference(drawn.data.subarray(row), drawn.data.subarray(0, -row))).toBeLessThan(4);

  const rows = await joinStrips(image, 8, 9);
  rows.data.fill(0, 0, 4 * 1300);
  const edited = await replaceStrips(image, 8, rows);
  const whole = new Overview().draw(edited, 500);
  expect(measureDifference(overview.draw(edited, 500).data, whole.data)).toBeLessThan(3);
  // At full size, the only difference is the canvas's rounding of translucent colours.
  expect(measureDifference(overview.draw(edited, 5000).data, (await joinStrips(edited)).data)).toBeLessThan(3);
});

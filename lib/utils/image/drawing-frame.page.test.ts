import { expect, test } from 'vitest';
import { drawApart } from './drawing-frame';
import { readImageRefusal } from './image-refusal';

const SVG = 'xmlns="http://www.w3.org/2000/svg"';
const toFile = (text: BlobPart, type = 'image/svg+xml') => new Blob([text], { type });

/** Masks that repeat each other: 10 shapes, each behind 10 others, ten times over. */
const ENDLESS = toFile(
  `<svg ${SVG} width="400" height="400">${Array.from(
    { length: 10 },
    (_, id) =>
      `<mask id="m${id}">${`<rect width="400" height="400" fill="#fff" ${id > 0 ? `mask="url(#m${id - 1})"` : ''}/>`.repeat(10)}</mask>`,
  ).join('')}<rect width="400" height="400" mask="url(#m9)"/></svg>`,
);

async function readPixel(picture: Blob | undefined, x: number, y: number): Promise<readonly number[]> {
  const bitmap = await createImageBitmap(picture ?? new Blob());
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d');
  context?.drawImage(bitmap, 0, 0);
  return [...(context?.getImageData(x, y, 1, 1).data ?? [])];
}

test('an endless drawing is refused by name, while others are drawn', async () => {
  let isRefused = false;
  const refusal = drawApart(ENDLESS, [256], 'endless.svg').catch((error: unknown) => {
    isRefused = true;
    return readImageRefusal(error);
  });
  const good = toFile(`<svg ${SVG} viewBox="0 0 2 1"><rect width="2" height="1" fill="red"/></svg>`);
  const drawn = await Promise.all(Array.from({ length: 20 }, () => drawApart(good, [64, 1024])));
  expect(isRefused).toBe(false);
  for (const { width, height, pictures } of drawn) {
    expect([width / height, ...pictures.map(({ type }) => type)]).toEqual([2, 'image/webp', 'image/bmp']);
  }
  expect(await readPixel(drawn[0]?.pictures[1], 1023, 511)).toEqual([255, 0, 0, 255]);
  expect(await refusal).toMatchObject({ fileName: 'endless.svg', reason: 'endless' });
});

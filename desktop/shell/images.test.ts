import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { images } from './images';

const folder = mkdtempSync(join(tmpdir(), 'glimbra-images-'));
afterAll(() => rmSync(folder, { recursive: true }));

async function write(name: string, width: number, height: number, orientation?: number): Promise<string> {
  const image = sharp({ create: { width, height, channels: 3, background: 'red' } });
  const file = join(folder, name);
  await (orientation ? image.withMetadata({ orientation }) : image).toFile(file);
  return file;
}

test('an image is loaded and resized, and stays a template', async () => {
  const image = await images.load(await write('wide.png', 40, 20));
  image.isTemplate = true;
  const small = await image.resize({ width: 16, height: 16 });
  expect(small).toMatchObject({ isEmpty: false, isTemplate: true, size: { width: 16, height: 16 } });
  expect(await sharp(small.toPng()).metadata()).toMatchObject({ format: 'png', width: 16, height: 16 });
});

test('a thumbnail is upright, fits and is never enlarged', async () => {
  const size = { width: 384, height: 384 };
  const photo = await images.thumbnail(await write('photo.jpg', 1000, 500, 6), size);
  expect(photo.size).toEqual({ width: 192, height: 384 });
  expect((await images.thumbnail(await write('small.png', 10, 5), size)).size).toEqual({ width: 10, height: 5 });
});

test("a file that is missing or isn't an image gives an empty image", async () => {
  const text = join(folder, 'text.png');
  writeFileSync(text, 'text');
  for (const image of [await images.load(text), await images.load(join(folder, 'missing')), images.empty()]) {
    expect(image).toMatchObject({ isEmpty: true, size: { width: 0, height: 0 } });
    expect(image.toPng()).toHaveLength(0);
    expect((await image.resize({ width: 1, height: 1 })).isEmpty).toBe(true);
  }
  expect((await images.thumbnail(text, { width: 1, height: 1 })).isEmpty).toBe(true);
});

import { execFileSync } from 'node:child_process';
import { readdirSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopStore } from '../store/desktop-store';
import { drawTestFile, SMALL_IMAGE } from '../testing/draw-file';
import { silenceWarnings } from '../testing/remote-api';
import { createTestFolder, openTestStore, removeTestStores } from '../testing/test-store';
import { ImageValidator } from './image-validator';

const createSvg = (content: string) => Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`);
const drawFile = vi.fn(drawTestFile);

let store: DesktopStore;
let images: ImageValidator;

beforeEach(async () => {
  store = await openTestStore();
  images = new ImageValidator(store.smallImages, { drawFile });
  drawFile.mockClear();
});
afterEach(() => {
  drawFile.mockImplementation(drawTestFile);
  removeTestStores();
});

const restart = async () => {
  store.close();
  store = await openTestStore(store.userDataPath);
  images = new ImageValidator(store.smallImages, { drawFile });
};
const countTrialsOf = (bytes: Uint8Array) =>
  drawFile.mock.calls.filter(([file]) => bytes.every((byte, index) => file[index] === byte)).length;

test.skipIf(process.platform === 'win32')("devices, pipes and endless files don't block the host", async () => {
  const folder = createTestFolder();
  execFileSync('mkfifo', [join(folder, 'pipe.png')]);
  symlinkSync('/dev/zero', join(folder, 'zero.png'));
  writeFileSync(join(folder, 'long.png'), '');
  truncateSync(join(folder, 'long.png'), 201 * 1024 * 1024);
  await expect(images.readFile(join(folder, 'pipe.png'))).rejects.toThrow('“pipe.png” is not a file');
  await expect(images.readFile(join(folder, 'zero.png'))).rejects.toThrow('“zero.png” is not a file');
  await expect(images.readFile(folder)).rejects.toThrow('is not a file');
  await expect(images.readFile(join(folder, 'long.png'))).rejects.toThrow('“long.png” is larger');
  writeFileSync(join(folder, 'whole.svg'), createSvg(''));
  symlinkSync('whole.svg', join(folder, 'link'));
  expect(await images.readFile(join(folder, 'link'))).toMatchObject({ mimeType: 'image/svg+xml' });
});

test("an image that can't be drawn is refused by name, and tried only once", async () => {
  for (const [content, message] of [
    ['endless', '“a.svg” takes too long to draw.'],
    ['damaged', '“a.svg” is damaged or incomplete.'],
  ] as const) {
    const bytes = createSvg(content);
    const twice = [images.validate(bytes, 'a.svg'), images.validate(bytes, 'a.svg')];
    for (const attempt of twice) await expect(attempt).rejects.toThrow(message);
    await restart();
    await expect(images.validate(bytes, 'a.svg')).rejects.toThrow(message);
    expect(countTrialsOf(bytes)).toBe(1);
    // A page that has drawn the image proves the refusal wrong.
    await images.validate(bytes, 'a.svg', { data: SMALL_IMAGE, width: 9, height: 9 });
    await images.validate(bytes, 'a.svg');
  }
  await expect(images.validate(Buffer.from('notes'), 'a.png')).rejects.toThrow('“a.png” is not an image');
});

test.each([
  ['there is no browser', async () => Promise.reject(new Error('Desktop export worker is not available'))],
  ['the machine fails to draw any image', async () => Promise.reject(new Error('“The image” takes too long to draw.'))],
])('an image is accepted while %s, and is tried again later', async (_, fail) => {
  silenceWarnings();
  drawFile.mockImplementation(fail);
  const bytes = createSvg('<path/>');
  expect(await images.validate(bytes, 'a.svg')).toMatchObject({ format: 'svg' });
  const { id } = await store.importMaterialBytes(bytes, { fileName: 'a.svg' });
  const path = store.getMaterialAssetPath(id) ?? '';
  expect(await images.getDrawResult(path)).toBeNull();
  drawFile.mockImplementation(drawTestFile);
  expect(await images.getDrawResult(path)).toBe('picture');
});

test('the small version of an image is stored, and deleted with it', async () => {
  const bytes = createSvg('<path/>');
  await images.validate(bytes, 'a.svg', { data: SMALL_IMAGE, width: 9, height: 9 });
  await images.validate(createSvg('never stored'), 'b.svg');
  const { id, hash } = await store.importMaterialBytes(bytes, { fileName: 'a.svg' });
  await restart();
  const list = () => readdirSync(join(store.userDataPath, 'pictures'));
  await vi.waitFor(() => expect(list()).toEqual([`${hash}.picture`]));
  expect(await images.getDrawResult(store.getMaterialAssetPath(id) ?? '')).toBe('picture');
  expect(countTrialsOf(bytes)).toBe(0);
  store.deleteMaterial(id);
  await vi.waitFor(() => expect(list()).toEqual([]));
});

test('in lists, a slow image does not keep the others waiting', async () => {
  const never = new Promise<never>(() => {});
  drawFile.mockImplementation((file) => (Buffer.from(file).includes('slow') ? never : drawTestFile(file)));
  const paths: string[] = [];
  for (const content of ['slow 1', 'slow 2', 'slow 3', '<path/>']) {
    const { id } = await store.importMaterialBytes(createSvg(content), { fileName: 'a.svg' });
    paths.push(store.getMaterialAssetPath(id) ?? '');
  }
  const [, , , last] = paths.map((path) => images.getDrawResult(path));
  expect(await last).toBe('picture');
});

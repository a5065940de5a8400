import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FakeShell } from '@/desktop/shell/testing/fake-shell';
import { ImageValidator } from '../image-import/image-validator';
import type { DesktopStore } from '../store/desktop-store';
import { drawTestFile } from '../testing/draw-file';
import { createTestFolder, openTestStore, removeTestStores } from '../testing/test-store';
import { registerLocalProtocolHandler } from '.';

let store: DesktopStore;
/** The parent of the application's folder. */
let folder: string;
let shell: FakeShell;
const models = new Map<string, string>();

async function start(platform: NodeJS.Platform = 'linux') {
  shell = new FakeShell({ platform, applicationFolder: join(folder, 'app') });
  registerLocalProtocolHandler(shell, store, {
    resolveCachedFile: async (...parts) => models.get(parts.join('/')) ?? null,
  });
}

beforeEach(async () => {
  store = await openTestStore();
  folder = createTestFolder();
  await start();
});
afterEach(() => {
  removeTestStores();
  models.clear();
});

function writeTestFile(path: string, text = path) {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), text);
}

async function get(url: string, init?: RequestInit) {
  const response = await shell.schemeHandlers.get(url.slice(0, url.indexOf(':')))?.(new Request(url, init));
  if (!response) throw new Error(`Nobody answers ${url}.`);
  return response;
}

async function getText(url: string, init?: RequestInit) {
  const response = await get(url, init);
  return `${response.status} ${await response.text()}`;
}

test.each([
  ['glimbra-app://renderer/', '200 app/.desktop-renderer/index.html'],
  ['glimbra-app://renderer/?_rsc=1', '200 app/.desktop-renderer/index.html'],
  ['glimbra-app://renderer/index.html', '200 app/.desktop-renderer/index.html'],
  ['glimbra-app://renderer/editor', '200 app/.desktop-renderer/editor/index.html'],
  ['glimbra-app://renderer/editor/', '200 app/.desktop-renderer/editor/index.html'],
  ['glimbra-app://renderer/editor?_rsc=1', '200 app/.desktop-renderer/editor/index.txt'],
  ['glimbra-app://renderer/x/page.txt', '200 .desktop-renderer/x/page/index.txt'],
  ['glimbra-app://renderer/a%20b.js', '200 .desktop-renderer/a b.js'],
  ['glimbra-app://renderer/logo.png', '200 app/public/logo.png'],
  ['glimbra-app://renderer/none.png', '404 Not found'],
  ['glimbra-app://renderer/..%2F..%2Fsecret.png', '404 Not found'],
  ['glimbra-app://renderer/%00', '404 Not found'],
  ['glimbra-app://renderer/%E0%A4%A', '400 Invalid path'],
  ['glimbra-app://other/index.html', '404 Not found'],
  ['glimbra-local://other/index.html', '404 Not found'],
])('responds to a request for %s with %j', async (url, expected) => {
  writeTestFile('app/.desktop-renderer/index.html');
  writeTestFile('app/.desktop-renderer/index.txt');
  writeTestFile('app/.desktop-renderer/editor/index.html');
  writeTestFile('app/.desktop-renderer/editor/index.txt');
  writeTestFile('.desktop-renderer/x/page/index.txt');
  writeTestFile('.desktop-renderer/a b.js');
  writeTestFile('app/public/logo.png');
  writeTestFile('public/logo.png');
  writeTestFile('secret.png');
  expect(await getText(url)).toBe(expected);
});

test('sends the type of a file, and how long it may be cached', async () => {
  writeTestFile('app/.desktop-renderer/index.html');
  writeTestFile('app/.desktop-renderer/editor/index.txt');
  writeTestFile('app/.desktop-renderer/a.MJS');
  writeTestFile('app/public/notes.txt');
  writeTestFile('app/.desktop-renderer/wasm/engine.wasm');
  const describe = async (path: string, init?: RequestInit) => {
    const { headers } = await get(`glimbra-app://renderer/${path}`, init);
    return [headers.get('content-type'), headers.get('cache-control')];
  };
  expect(await describe('')).toEqual(['text/html; charset=utf-8', 'private, no-cache']);
  expect(await describe('editor', { headers: { RSC: '1' } })).toEqual([
    'text/x-component; charset=utf-8',
    'private, no-cache',
  ]);
  expect(await describe('a.MJS')).toEqual(['text/javascript; charset=utf-8', 'private, max-age=31536000, immutable']);
  expect(await describe('notes.txt')).toEqual(['application/octet-stream', 'private, no-cache']);
  expect(await describe('wasm/engine.wasm')).toEqual(['application/wasm', 'private, no-cache']);
});

test('only serves images to their owner, and in a sandbox', async () => {
  const { id, assetUrl } = await store.importMaterialBytes(Buffer.from('GIF89a'), { fileName: 'a.gif' });
  const response = await get(`${assetUrl}?thumb=1`);
  expect(await response.text()).toBe('GIF89a');
  expect(Object.fromEntries(response.headers)).toEqual({
    'cache-control': 'private, max-age=31536000, immutable',
    'content-security-policy': "sandbox; default-src 'none'; img-src data:; style-src 'unsafe-inline'",
    'content-type': 'image/gif',
  });
  expect(await getText('glimbra-local://material/mat_none')).toBe('404 Not found');
  expect(await getText('glimbra-local://material/')).toBe('404 Not found');
  expect(await getText('glimbra-local://material/%E0%A4%A')).toBe('404 Not found');

  const deleted = get(assetUrl);
  await store.deleteMaterial(id);
  expect((await deleted).status).toBe(404);
  const other = await store.importMaterialBytes(Buffer.from('other'), { fileName: 'b.png' });
  const changed = get(other.assetUrl);
  store.setSignedInUser({ id: 'u1', email: null, name: null });
  expect((await changed).status).toBe(404);
});

test('serves no file outside the assets, even if a damaged record names one', async () => {
  const { assetUrl } = await store.importMaterialBytes(Buffer.from('a'), { fileName: 'a.png' });
  store.db.prepare('UPDATE materials SET asset_path = ?').run(store.databasePath);
  expect(await getText(assetUrl)).toBe('404 Not found');
});

test("shrinks images with the system's service, once for all requests", async () => {
  await start('darwin');
  const thumbnail = vi.spyOn(shell.images, 'thumbnail');
  const png = await sharp({ create: { width: 800, height: 400, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const { id, assetUrl } = await store.importMaterialBytes(png, { fileName: 'a.png' });
  const url = `${assetUrl}?thumb=1`;
  const [first] = await Promise.all([get(url), get(url)]);
  const small = await sharp(await first?.arrayBuffer()).metadata();
  expect([small.format, small.width, small.height]).toEqual(['png', 384, 192]);
  await get(url);
  expect(thumbnail).toHaveBeenCalledTimes(1);
  expect((await get(assetUrl)).headers.get('content-type')).toBe('image/png');

  // An animated image, one with the wrong extension, and one that the system can't read
  const moving = Buffer.concat([png.subarray(0, 33), Buffer.from('\0\0\0\0acTL\0\0\0\0', 'latin1'), png.subarray(33)]);
  for (const bytes of [
    moving,
    Buffer.from('GIF89a, but it says that it is a PNG'),
    png.subarray(0, png.indexOf('IDAT') + 9),
  ]) {
    const material = await store.importMaterialBytes(bytes, { fileName: 'a.png' });
    const response = await get(`${material.assetUrl}?thumb=1`);
    expect(Buffer.from(await response.arrayBuffer()).equals(bytes)).toBe(true);
  }
  expect(thumbnail).toHaveBeenCalledTimes(2);
  rmSync(store.getMaterialAssetPath(id) ?? '');
  await expect(get(url)).rejects.toThrow('ENOENT');
});

test('shrinks images without a system service for pages that request WebP', async () => {
  await start('linux');
  const png = await sharp({ create: { width: 800, height: 400, channels: 4, background: 'transparent' } })
    .png()
    .toBuffer();
  const { assetUrl } = await store.importMaterialBytes(png, { fileName: 'a.png' });
  const describe = async (url: string) => {
    const response = await get(url);
    const { format, width, height, hasAlpha } = await sharp(await response.arrayBuffer()).metadata();
    return [response.headers.get('content-type'), format, width, height, hasAlpha];
  };
  expect(await describe(`${assetUrl}?thumb=1`)).toEqual(['image/png', 'png', 800, 400, true]);
  expect(await describe(`${assetUrl}?thumb=1&form=webp`)).toEqual(['image/webp', 'webp', 384, 192, true]);
  const text = await store.importMaterialBytes(Buffer.from('text'), { fileName: 'a.png' });
  expect(await getText(`${text.assetUrl}?thumb=1&form=webp`)).toBe('200 text');
});

test.each([
  [undefined, 200, '0123456789', null],
  ['bytes=0-0', 206, '0', 'bytes 0-0/10'],
  [' bytes=5-100 ', 206, '56789', 'bytes 5-9/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=-30', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=3-2', 416, '', 'bytes */10'],
  ['bytes=-0', 416, '', 'bytes */10'],
  ['bytes=-', 416, '', 'bytes */10'],
  ['bytes=0-1,4-5', 416, '', 'bytes */10'],
  ['lines=0-1', 416, '', 'bytes */10'],
])('responds correctly to a request for the range %j of a model file', async (range, status, text, place) => {
  writeTestFile('model', '0123456789');
  models.set('snap/0.1.0/a b.onnx', join(folder, 'model'));
  const init: RequestInit = range === undefined ? {} : { headers: { Range: range } };
  const url = 'glimbra-local://model/snap/0.1.0/a%20b.onnx';
  const response = await get(url, init);
  expect([response.status, await response.text(), response.headers.get('content-range')]).toEqual([
    status,
    text,
    place,
  ]);
  expect(response.headers.get('accept-ranges')).toBe('bytes');
  const head = await get(url, { ...init, method: 'HEAD' });
  expect([head.status, head.body]).toEqual([status, null]);
  if (status !== 416) expect(head.headers.get('content-length')).toBe(String(text.length));
});

test('only serves model files under their complete URL', async () => {
  writeTestFile('model', '');
  models.set('snap/0.1.0/a', join(folder, 'model'));
  expect(await getText('glimbra-local://model/snap/0.1.0/a')).toBe('200 ');
  expect((await get('glimbra-local://model/snap/0.1.0/a', { headers: { Range: 'bytes=-1' } })).status).toBe(416);
  for (const path of ['snap/0.1.0', 'snap/0.1.0/a/b', 'snap/0.1.0/b', '%E0%A4%A/0.1.0/a']) {
    expect(await getText(`glimbra-local://model/${path}`)).toBe('404 Not found');
  }
});

/** Tries to draw the image, as the application does when a page has found no thumbnail. */
async function drawMaterial({ id }: { readonly id: string }) {
  return new ImageValidator(store.smallImages, { drawFile: drawTestFile }).getDrawResult(
    store.getMaterialAssetPath(id) ?? '',
  );
}

test("an image that would exhaust the host's memory is not shrunk there", async () => {
  const draw = () =>
    sharp({
      create: { width: 8000, height: 6400, channels: 3, background: 'red' },
      limitInputPixels: false,
    }).toColourspace('b-w');
  const preview = vi.spyOn(shell.images, 'preview');
  const files = {
    'a.png': await draw().png({ progressive: true }).toBuffer(),
    'b.jpg': await draw().jpeg({ progressive: true }).toBuffer(),
    'c.jpg': await draw().jpeg().toBuffer(),
  };
  const statuses: number[] = [];
  for (const [fileName, bytes] of Object.entries(files)) {
    const { assetUrl } = await store.importMaterialBytes(bytes, { fileName });
    statuses.push((await get(`${assetUrl}?thumb=1&form=webp`)).status);
  }
  expect([statuses, preview.mock.calls.length]).toEqual([[425, 425, 200], 1]);
});

test('only serves SVGs to page code, and their thumbnails to lists', async () => {
  const createSvg = (content: string) => Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`);
  const good = await store.importMaterialBytes(createSvg('<rect/>'), { fileName: 'a.svg' });
  const disguised = await store.importMaterialBytes(createSvg('<path/>'), { fileName: 'b.png' });
  const bad = await store.importMaterialBytes(createSvg('endless'), { fileName: 'c.svg' });
  const ask =
    (dest: string) =>
    async ({ assetUrl }: { readonly assetUrl: string }) => {
      const { status, headers } = await get(assetUrl, { headers: { 'Sec-Fetch-Dest': dest } });
      return [status, headers.get('cache-control')];
    };
  const all = [good, disguised, bad];
  expect(await Promise.all(all.map(ask('image')))).toEqual(all.map(() => [404, null]));
  expect(await Promise.all(all.map(ask('empty')))).toEqual(all.map(() => [200, 'no-store']));

  const list = () => Promise.all(all.map(({ assetUrl }) => getText(`${assetUrl}?thumb=1&form=webp`)));
  expect(await list()).toEqual(['425 ', '425 ', '425 ']);
  expect(await Promise.all(all.map(drawMaterial))).toEqual(['picture', 'picture', 'endless']);
  expect(await list()).toEqual(['200 a small picture', '200 a small picture', '415 ']);
});

test('only serves thumbnails of large images in any format, but small images unchanged', async () => {
  const createImage = (side: number) =>
    sharp({ create: { width: side, height: side, channels: 3, background: 'red' } });
  const files = [
    [await createImage(64).webp().toBuffer(), 200],
    [await createImage(3000).webp().toBuffer(), 425],
    [await createImage(3000).webp({ lossless: true }).toBuffer(), 425],
    [await createImage(3000).ensureAlpha(0.5).webp().toBuffer(), 425],
    [await createImage(64).gif().toBuffer(), 425], // its header may be wrong
  ] as const;
  for (const [bytes, status] of files) {
    const material = await store.importMaterialBytes(bytes, { fileName: 'a' });
    const url = `${material.assetUrl}?thumb=1&form=webp`;
    expect((await get(url)).status).toBe(status);
    if (status === 200) continue;
    expect(await drawMaterial(material)).toBe('whole'); // drawing it has shown that it is small
    expect(Buffer.from(await (await get(url)).arrayBuffer()).equals(bytes)).toBe(true);
  }
});

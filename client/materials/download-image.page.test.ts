import { expect, test, vi } from 'vitest';
import { downloadImageSource, prepareImageDownload } from './download-image';

async function paint(type: string): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(4, 3);
  const context = canvas.getContext('2d');
  context?.fillRect(0, 0, 2, 3);
  const blob = await canvas.convertToBlob({ type, quality: 1 });
  return new Uint8Array(await blob.arrayBuffer());
}

const bytesOf = (...parts: (string | number)[]) =>
  Uint8Array.from(parts.flatMap((part) => (typeof part === 'string' ? [...new TextEncoder().encode(part)] : [part])));

const AVIF =
  'AAAAHGZ0eXBhdmlmAAAAAG1pZjFhdmlmbWlhZgAAANZtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAACJpbG9jAAAAAERAAAEAAQAAAAAA+gABAAAAAAAAACMAAAAjaWluZgAAAAAAAQAAABVpbmZlAgAAAAABAABhdjAxAAAAAA5waXRtAAAAAAABAAAAVmlwcnAAAAA4aXBjbwAAAAxhdjFDgSACAAAAABRpc3BlAAAAAAAAAAIAAAACAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEAAQOBAgMAAAArbWRhdBIACgc4ADaQENBpMhYZQmMEwAA0AACQQMkcYVdPizLEJ7pG';

test.each([
  ['JPEG', () => paint('image/jpeg'), 'jpg', 'image/jpeg'],
  ['PNG', () => paint('image/png'), 'png', 'image/png'],
  ['SVG after a declaration', () => bytesOf(' \n<?xml version="1.0"?><!-- a --><SVG/>'), 'svg', 'image/svg+xml'],
  ['too short for WebP', () => bytesOf('RIFF', 0, 0, 0, 0, 'WEB'), null, 'application/octet-stream'],
  ['another brand', () => bytesOf(0, 0, 0, 32, 'ftypheic', 0, 0), null, 'application/octet-stream'],
  ['animated WebP', () => bytesOf('RIFF', 0, 0, 0, 0, 'WEBPVP8X', 10, 0, 0, 0, 2), 'webp', 'image/webp'],
] as const)('keeps the bytes: %s', async (_, make, extension, type) => {
  const bytes = await make();
  const download = await prepareImageDownload(bytes);
  expect(download.extension).toBe(extension);
  expect(download.blob.type).toBe(type);
  expect(new Uint8Array(await download.blob.arrayBuffer())).toEqual(bytes);
});

test.each([
  ['WebP', () => paint('image/webp'), 4, 3],
  ['AVIF', () => Uint8Array.fromBase64(AVIF), 2, 2],
] as const)('turns %s into PNG', async (_, make, width, height) => {
  const { blob, extension } = await prepareImageDownload(await make());
  expect([extension, blob.type]).toEqual(['png', 'image/png']);
  const picture = await createImageBitmap(blob);
  expect([picture.width, picture.height]).toEqual([width, height]);
});

test('saves under the name, with the ending of what it is', async () => {
  const names: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    names.push(this.download);
  });
  const url = URL.createObjectURL(new Blob([await paint('image/jpeg')]));
  await downloadImageSource(url, 'material-1.2.png');
  await downloadImageSource(url, 'moon');
  expect(names).toEqual(['material-1.2.jpg', 'moon.jpg']);
  await expect(downloadImageSource('/missing/image.png', 'x')).rejects.toThrow('Failed to fetch image: 404');
});

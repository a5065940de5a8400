import { expect, test, vi } from 'vitest';
import { PIXEL } from '@/lib/utils/image/testing/pixel';
import { downloadImageSource, getImageFileName, prepareImageDownload } from './image-download';

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));

async function draw(type: string): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(2, 1);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No canvas');
  context.fillStyle = '#ff0000';
  context.fillRect(0, 0, 2, 1);
  return new Uint8Array(await (await canvas.convertToBlob({ type, quality: 1 })).arrayBuffer());
}

test.each([
  ['a PNG', () => draw('image/png'), 'image/png', 'material.png'],
  ['a JPEG', () => draw('image/jpeg'), 'image/jpeg', 'material.jpg'],
  ['a GIF', () => PIXEL, 'image/gif', 'material.gif'],
  ['an SVG', () => bytes('\n <?xml version="1.0"?><svg/>'), 'image/svg+xml', 'material.svg'],
  ['an animated WebP', () => bytes('RIFF....WEBPVP8X....\x02'), 'image/webp', 'material.webp'],
  ['a truncated WebP', () => bytes('RIFF....WEB'), 'application/octet-stream', 'material.image'],
  ['a video with the structure of an AVIF', () => bytes('....ftypisom'), 'application/octet-stream', 'material.image'],
])('%s keeps its bytes, and gets a matching file name', async (_, create, type, name) => {
  const given = await create();
  const file = await prepareImageDownload(given);
  expect([file.blob.type, getImageFileName('material.image', file)]).toEqual([type, name]);
  expect(new Uint8Array(await file.blob.arrayBuffer())).toEqual(given);
});

const AVIF =
  'AAAAHGZ0eXBhdmlmAAAAAG1pZjFhdmlmbWlhZgAAANZtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAACJpbG9jAAAAAERAAAEAAQAAAAAA+gABAAAAAAAAACMAAAAjaWluZgAAAAAAAQAAABVpbmZlAgAAAAABAABhdjAxAAAAAA5waXRtAAAAAAABAAAAVmlwcnAAAAA4aXBjbwAAAAxhdjFDgSACAAAAABRpc3BlAAAAAAAAAAIAAAABAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEAAQOBAgMAAAArbWRhdBIACgc4ACaQENBpMhYZQmMEwAA0AACQQMkcYVdPizLEJ7pG';

test.each([
  ['WebP', () => draw('image/webp')],
  ['AVIF', () => bytes(atob(AVIF))],
])('%s becomes a PNG of the same size', async (_, create) => {
  const { blob, extension } = await prepareImageDownload(await create());
  expect([blob.type, extension]).toEqual(['image/png', 'png']);
  const image = await createImageBitmap(blob);
  expect([image.width, image.height]).toEqual([2, 1]);
});

/** Has a Display P3 colour profile. */
const WIDE_WEBP =
  'UklGRh4CAABXRUJQVlA4WAoAAAAwAAAAAQAAAAAASUNDUOABAAAAAAHgbGNtcwQgAABtbnRyUkdCIFhZWiAH4gADABQACQAOAB1hY3NwTVNGVAAAAABzYXdzY3RybAAAAAAAAAAAAAAAAAAA9tYAAQAAAADTLWhhbmSC4qhyi4o/9yU+uZLuJNauAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAApkZXNjAAAA/AAAACRjcHJ0AAABIAAAACJ3dHB0AAABRAAAABRjaGFkAAABWAAAACxyWFlaAAABhAAAABRnWFlaAAABmAAAABRiWFlaAAABrAAAABRyVFJDAAABwAAAACBnVFJDAAABwAAAACBiVFJDAAABwAAAACBtbHVjAAAAAAAAAAEAAAAMZW5VUwAAAAgAAAAcAHMAUAAzAENtbHVjAAAAAAAAAAEAAAAMZW5VUwAAAAYAAAAcAEMAQwAwAABYWVogAAAAAAAA9tYAAQAAAADTLXNmMzIAAAAAAAEMQgAABd7///MlAAAHkwAA/ZD///uh///+TgAAA5oAAMAUWFlaIAAAAAAAAIPfAAA9vwAAAABYWVogAAAAAAAASr8AALE3AAAKtVhZWiAAAAAAAAAoOAAAEQoAAMh4cGFyYQAAAAAAAwAAAAJmaQAA8qcAAA1ZAAAT0AAACltWUDhMFwAAAC8BAAAQD3AZypPifgLmZf/hgQpE9D8AAA==';

test('a WebP with a colour profile keeps its visible colours', async () => {
  const { blob } = await prepareImageDownload(bytes(atob(WIDE_WEBP)));
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  context?.drawImage(await createImageBitmap(blob, { colorSpaceConversion: 'none' }), 0, 0);
  expect([...(context?.getImageData(0, 0, 1, 1).data ?? [])]).toEqual([200, 30, 40, 255]);
});

test('names a downloaded file after its real format, and rejects with the status of a failed request', async () => {
  const names: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    names.push(this.download);
  });
  const url = URL.createObjectURL(new Blob([await draw('image/jpeg')]));
  await downloadImageSource(url, 'material-1.2.png');
  await downloadImageSource(url, 'moon');
  expect(names).toEqual(['material-1.2.jpg', 'moon.jpg']);
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(null, { status: 404 }));
  await expect(downloadImageSource('/missing.png', 'moon')).rejects.toThrow('Failed to fetch image: 404');
  vi.restoreAllMocks();
});

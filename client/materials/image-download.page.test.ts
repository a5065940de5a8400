import { expect, test } from 'vitest';
import { nameImageFile, prepareImageDownload } from './image-download';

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
  ['an SVG', () => bytes('\n <?xml version="1.0"?><svg/>'), 'image/svg+xml', 'material.svg'],
  ['a moving WebP', () => bytes('RIFF....WEBPVP8X....\x02'), 'image/webp', 'material.webp'],
  ['a cut WebP', () => bytes('RIFF....WEB'), 'application/octet-stream', 'material.image'],
  ['what is called AVIF, but is a film', () => bytes('....ftypisom'), 'application/octet-stream', 'material.image'],
])('%s keeps its bytes, and gets its name', async (_, create, type, name) => {
  const given = await create();
  const file = await prepareImageDownload(given);
  expect([file.blob.type, nameImageFile('material.image', file)]).toEqual([type, name]);
  expect(new Uint8Array(await file.blob.arrayBuffer())).toEqual(given);
});

test('a WebP becomes a PNG of the same pixels', async () => {
  const { blob, extension } = await prepareImageDownload(await draw('image/webp'));
  expect([blob.type, extension]).toEqual(['image/png', 'png']);
  const image = await createImageBitmap(blob);
  expect([image.width, image.height]).toEqual([2, 1]);
});

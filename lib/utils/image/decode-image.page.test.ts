/*
 * Covers both outcomes after the browser's first attempt at decoding fails.
 */
import { expect, test } from 'vitest';
import { decodeImage } from './decode-image';

test('reads a photo without its end marker, as image elements do, but rejects other files', async () => {
  const canvas = new OffscreenCanvas(40, 30);
  canvas.getContext('2d')?.fillRect(0, 0, 40, 30);
  const photo = await canvas.convertToBlob({ type: 'image/jpeg' });
  // Cuts off the bytes FF D9, which `decodeImage` appends for its second attempt.
  expect(await decodeImage(photo.slice(0, -2, photo.type))).toMatchObject({ width: 40, height: 30 });
  await expect(decodeImage(new Blob(['notes']))).rejects.toThrow();
});

import { detectImageFormat } from './image-format';

const JPEG_END = Uint8Array.of(0xff, 0xd9);

/** Decodes an image file. Like image elements, it accepts a photo whose end is missing. */
export async function decodeImage(file: Blob, options?: ImageBitmapOptions): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(file, options);
  } catch (error) {
    const head = new Uint8Array(await file.slice(0, 3).arrayBuffer());
    if (detectImageFormat(head) !== 'jpeg') throw error;
    return createImageBitmap(new Blob([file, JPEG_END], { type: file.type }), options);
  }
}

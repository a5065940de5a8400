import { detectImageFormat } from './image-format';

const JPEG_END = Uint8Array.of(0xff, 0xd9);

/** The pixels of a file. As image elements do, it passes over the missing end of a photo. */
export async function decodeImage(file: Blob, options?: ImageBitmapOptions): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(file, options);
  } catch (error) {
    const head = new Uint8Array(await file.slice(0, 3).arrayBuffer());
    if (detectImageFormat(head) !== 'jpeg') throw error;
    return createImageBitmap(new Blob([file, JPEG_END], { type: file.type }), options);
  }
}

/** The number of bytes before the pixels: the file header, and version 4 of the bitmap header. */
const FILE_HEAD = 14;
const HEAD = FILE_HEAD + 108;

/**
 * Returns the image as an uncompressed file, for image elements of this page. This is immediate, whereas the browser
 * only compresses files when the page is idle, which can take seconds.
 */
export function createBitmapFile(bitmap: ImageBitmap): Blob {
  const { width, height } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  context.drawImage(bitmap, 0, 0);
  return wrapPixels(new Blob([context.getImageData(0, 0, width, height).data]), width, height);
}

/** Creates the file from RGBA bytes. */
export function wrapPixels(pixels: Blob, width: number, height: number): Blob {
  const head = new DataView(new ArrayBuffer(HEAD));
  const write = (offset: number, ...numbers: readonly number[]) => {
    for (const [index, number] of numbers.entries()) head.setInt32(offset + 4 * index, number, true);
  };
  head.setUint16(0, 0x424d); // "BM"
  write(2, HEAD + pixels.size, 0, HEAD);
  write(FILE_HEAD, HEAD - FILE_HEAD, width, -height); // negative: the first row is the top one
  head.setUint16(FILE_HEAD + 12, 1, true);
  head.setUint16(FILE_HEAD + 14, 32, true);
  write(FILE_HEAD + 16, 3, pixels.size); // the masks below define red, green, blue and alpha
  write(FILE_HEAD + 40, 0xff, 0xff00, 0xff0000, 0xff000000, 0x73524742); // "sRGB"
  return new Blob([head, pixels], { type: 'image/bmp' });
}

/** Reads a file that `wrapPixels` has created. */
export async function unwrapPixels(file: Blob): Promise<{ width: number; height: number; pixels: Blob }> {
  const head = new DataView(await file.slice(0, HEAD).arrayBuffer());
  return {
    width: head.getInt32(FILE_HEAD + 4, true),
    height: -head.getInt32(FILE_HEAD + 8, true),
    pixels: file.slice(HEAD),
  };
}

import sharp, { type Sharp } from 'sharp';

export interface ImageFile {
  readonly bytes: Buffer;
  readonly mimeType: string;
  readonly width: number;
  readonly height: number;
}

const MIME_TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  heif: 'image/avif',
  svg: 'image/svg+xml',
};

/** Detects the type from the bytes, whatever type the client declares. Null when they aren't an image. */
export async function readImageFile(bytes: Buffer): Promise<ImageFile | null> {
  const details = await sharp(bytes)
    .metadata()
    .catch(() => null);
  const mimeType = details?.format && MIME_TYPES[details.format];
  if (!details || !mimeType) return null;
  const { width, height } = details.autoOrient;
  return { bytes, mimeType, width, height: details.pageHeight ?? height };
}

/** In pixels, enough for an icon. Many SVGs specify a size of 24. */
const VECTOR_SIDE = 1024;

/** Decodes the image as pages show it: photos upright, and small SVGs sharp. */
export function decodeImage({ bytes, mimeType, width, height }: ImageFile): Sharp {
  const image = sharp(bytes, { autoOrient: true, limitInputPixels: false });
  const isSmallVector = mimeType === 'image/svg+xml' && Math.max(width, height) < VECTOR_SIDE;
  // Draws the SVG anew in this size. A higher density would enlarge it twice if its size is in millimetres.
  return isSmallVector ? image.resize(VECTOR_SIDE, VECTOR_SIDE, { fit: 'inside' }) : image;
}

export async function drawSvg(svg: string): Promise<ImageFile> {
  const { data, info } = await sharp(Buffer.from(svg))
    .png({ compressionLevel: 4 })
    .toBuffer({ resolveWithObject: true });
  return { bytes: data, mimeType: 'image/png', width: info.width, height: info.height };
}

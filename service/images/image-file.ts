import sharp from 'sharp';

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
  return { bytes, mimeType, width: details.width, height: details.pageHeight ?? details.height };
}

export async function drawSvg(svg: string): Promise<ImageFile> {
  const { data, info } = await sharp(Buffer.from(svg))
    .png({ compressionLevel: 4 })
    .toBuffer({ resolveWithObject: true });
  return { bytes: data, mimeType: 'image/png', width: info.width, height: info.height };
}

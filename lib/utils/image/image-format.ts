/** What an image file really holds, whatever its name says. */
export type ImageFormat = 'png' | 'jpeg' | 'webp' | 'avif' | 'svg' | 'unknown';

type Bytes = Uint8Array<ArrayBuffer>;

const PNG = [137, 80, 78, 71, 13, 10, 26, 10];
const JPEG = [255, 216, 255];
const AVIF_BRANDS: ReadonlySet<string> = new Set(['avif', 'avis', 'mif1']);

const startsWith = (bytes: Bytes, signature: readonly number[]) =>
  bytes.length >= signature.length && signature.every((byte, at) => bytes[at] === byte);

const readText = (bytes: Bytes, start: number, end: number) => new TextDecoder().decode(bytes.subarray(start, end));

export function detectImageFormat(bytes: Bytes): ImageFormat {
  if (startsWith(bytes, PNG)) return 'png';
  if (startsWith(bytes, JPEG)) return 'jpeg';
  if (bytes.length >= 12) {
    const brand = readText(bytes, 8, 12);
    if (readText(bytes, 0, 4) === 'RIFF' && brand === 'WEBP') return 'webp';
    if (readText(bytes, 4, 8) === 'ftyp' && AVIF_BRANDS.has(brand)) return 'avif';
  }
  const text = readText(bytes, 0, 512).trimStart().toLowerCase();
  return text.startsWith('<svg') || (text.startsWith('<?xml') && text.includes('<svg')) ? 'svg' : 'unknown';
}

export function isAnimatedWebp(bytes: Bytes): boolean {
  return readText(bytes, 12, 16) === 'VP8X' && ((bytes[20] ?? 0) & 2) !== 0;
}

export function imageFormatMimeType(format: ImageFormat): string {
  if (format === 'unknown') return 'application/octet-stream';
  return format === 'svg' ? 'image/svg+xml' : `image/${format}`;
}

/** Of the saved file. WebP and AVIF are saved as PNG: few icon tools read them. Null for unknown formats. */
export function imageFormatExtension(format: ImageFormat): 'png' | 'jpg' | 'svg' | null {
  if (format === 'unknown') return null;
  if (format === 'jpeg') return 'jpg';
  return format === 'svg' ? 'svg' : 'png';
}

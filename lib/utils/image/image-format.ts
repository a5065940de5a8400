/** What an image file really holds: addresses and names may say something else. */

export type ImageFormat = 'png' | 'jpeg' | 'webp' | 'avif' | 'svg' | 'unknown';

const PNG_SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10];
const JPEG_START = [255, 216, 255];
const AVIF_BRANDS: readonly string[] = ['avif', 'avis', 'mif1'];
/** Enough for an XML declaration and a comment before the drawing. */
const SVG_HEAD_LENGTH = 512;

const MIME_TYPES: Readonly<Record<ImageFormat, string>> = {
  png: 'image/png',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  avif: 'image/avif',
  svg: 'image/svg+xml',
  unknown: 'application/octet-stream',
};

export function detectImageFormat(bytes: Uint8Array): ImageFormat {
  if (startsWith(bytes, PNG_SIGNATURE)) return 'png';
  if (startsWith(bytes, JPEG_START)) return 'jpeg';
  if (readLetters(bytes, 0) === 'RIFF' && readLetters(bytes, 8) === 'WEBP') return 'webp';
  if (readLetters(bytes, 4) === 'ftyp' && AVIF_BRANDS.includes(readLetters(bytes, 8))) return 'avif';
  return isSvg(bytes) ? 'svg' : 'unknown';
}

export const imageFormatMimeType = (format: ImageFormat): string => MIME_TYPES[format];

const startsWith = (bytes: Uint8Array, start: readonly number[]) =>
  bytes.length >= start.length && start.every((byte, index) => bytes[index] === byte);

const readLetters = (bytes: Uint8Array, from: number) => String.fromCharCode(...bytes.subarray(from, from + 4));

function isSvg(bytes: Uint8Array): boolean {
  const head = new TextDecoder().decode(bytes.subarray(0, SVG_HEAD_LENGTH)).trimStart().toLowerCase();
  return head.startsWith('<svg') || (head.startsWith('<?xml') && head.includes('<svg'));
}

/** The image formats that pages can draw, detected by a file's contents. Names and URLs may be wrong. */

export type DrawableFormat = 'png' | 'jpeg' | 'webp' | 'avif' | 'gif' | 'svg' | 'ico' | 'bmp';
export type ImageFormat = DrawableFormat | 'unknown';

interface ImageType {
  readonly format: DrawableFormat;
  readonly mimeType: string;
  /** Without dots, the usual one first. */
  readonly extensions: readonly [string, ...string[]];
}

const IMAGE_TYPES: readonly ImageType[] = [
  { format: 'png', mimeType: 'image/png', extensions: ['png', 'apng'] },
  { format: 'jpeg', mimeType: 'image/jpeg', extensions: ['jpg', 'jpeg', 'jpe', 'jfif'] },
  { format: 'webp', mimeType: 'image/webp', extensions: ['webp'] },
  { format: 'avif', mimeType: 'image/avif', extensions: ['avif'] },
  { format: 'gif', mimeType: 'image/gif', extensions: ['gif'] },
  { format: 'svg', mimeType: 'image/svg+xml', extensions: ['svg'] },
  { format: 'ico', mimeType: 'image/x-icon', extensions: ['ico'] },
  { format: 'bmp', mimeType: 'image/bmp', extensions: ['bmp'] },
];

/** The type of files in an unknown format. */
export const UNKNOWN_MIME_TYPE = 'application/octet-stream';

/** The extensions that file dialogs offer. */
export const IMAGE_EXTENSIONS: readonly string[] = IMAGE_TYPES.flatMap(({ extensions }) => extensions);

/** Other names for the same types. */
const ALIASES: Readonly<Record<string, string>> = {
  'image/jpg': 'image/jpeg',
  'image/apng': 'image/png',
  'image/vnd.microsoft.icon': 'image/x-icon',
};

/** "image/jpg; q=1" → "image/jpeg" */
export function normalizeMimeType(mimeType: string | null | undefined): string {
  const [type = ''] = (mimeType ?? '').toLowerCase().split(';');
  return ALIASES[type.trim()] ?? type.trim();
}

/** Returns the type by the extension of a name, a path or a URL. Undefined when it isn't that of an image. */
export function imageMimeTypeOfName(name: string): string | undefined {
  const [, extension = ''] = /\.([a-z]+)$/i.exec(name) ?? [];
  return IMAGE_TYPES.find(({ extensions }) => extensions.includes(extension.toLowerCase()))?.mimeType;
}

/** ".jpg" for "image/jpeg". */
export function extensionOfMimeType(mimeType: string): string | undefined {
  const type = normalizeMimeType(mimeType);
  const extension = IMAGE_TYPES.find((known) => known.mimeType === type)?.extensions[0];
  return extension && `.${extension}`;
}

export const imageFormatMimeType = (format: ImageFormat): string =>
  IMAGE_TYPES.find((known) => known.format === format)?.mimeType ?? UNKNOWN_MIME_TYPE;

/** Leaves room for the licence and the descriptions that editors write before the root element. */
export const SVG_HEAD_LENGTH = 65_536;

/** Checks the first bytes only. Whether the rest is a valid image is up to `drawInFrame`. */
export function detectImageFormat(bytes: Uint8Array): ImageFormat {
  const startsWith = (...start: readonly number[]) =>
    bytes.length >= start.length && start.every((byte, index) => bytes[index] === byte);
  if (startsWith(137, 80, 78, 71, 13, 10, 26, 10)) return 'png';
  if (startsWith(255, 216, 255)) return 'jpeg';
  if (readLetters(bytes, 0) === 'RIFF' && readLetters(bytes, 8) === 'WEBP') return 'webp';
  if (readLetters(bytes, 4) === 'ftyp' && isAvif(bytes)) return 'avif';
  if (/^GIF8[79]a$/.test(readLetters(bytes, 0, 6))) return 'gif';
  if (readLetters(bytes, 0, 2) === 'BM') return 'bmp';
  if (startsWith(0, 0, 1, 0) && bytes.length > 6) return 'ico';
  return isSvg(bytes) ? 'svg' : 'unknown';
}

/** Returns the file with the type of its contents because servers and other programs may set a wrong one or none. */
export async function identifyImage(file: Blob): Promise<Blob> {
  const head = new Uint8Array(await file.slice(0, SVG_HEAD_LENGTH).arrayBuffer());
  const type = imageFormatMimeType(detectImageFormat(head));
  return type === file.type ? file : new Blob([file], { type });
}

/** The beginning of the file lists the formats in which it can be read, the main one first. */
function isAvif(bytes: Uint8Array): boolean {
  const length = Math.min(((bytes[2] ?? 0) << 8) | (bytes[3] ?? 0), 256);
  return /^mif1|avif|avis/.test(readLetters(bytes, 8, Math.max(4, length - 8)));
}

const readLetters = (bytes: Uint8Array, from: number, count = 4): string =>
  String.fromCharCode(...bytes.subarray(from, from + count));

const XML_PROLOG = /^\s*(?:<\?(?:[^?]|\?(?!>))*\?>\s*|<!--[\s\S]*?-->\s*|<!DOCTYPE(?:[^[>]|\[[^\]]*\])*>\s*)*/i;

function isSvg(bytes: Uint8Array): boolean {
  const head = decodeXml(bytes.subarray(0, SVG_HEAD_LENGTH));
  return /^<(?:[\w-]+:)?svg[\s/>]/i.test(head.replace(XML_PROLOG, ''));
}

/** Decodes the text as browsers do, which recognise UTF-16 by its byte order mark. */
function decodeXml(bytes: Uint8Array): string {
  const mark = ((bytes[0] ?? 0) << 8) | (bytes[1] ?? 0);
  const encoding = mark === 0xfffe ? 'utf-16le' : mark === 0xfeff ? 'utf-16be' : 'utf-8';
  return new TextDecoder(encoding).decode(bytes);
}

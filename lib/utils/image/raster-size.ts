/**
 * Reads how large a picture is, and whether its file is whole, without decoding it. Small flaws pass: pages draw photos
 * with a wrong byte or something behind the end.
 */
import { getCrc32 } from '../crc32';
import { type DrawableFormat, readLetters } from './image-format';
import { hasAllJpegPixels } from './unended-jpeg';

export interface PixelSize {
  readonly width: number;
  readonly height: number;
}

/** Null for a file that ends too early or is damaged. */
type SizeReader = (bytes: Uint8Array, view: DataView) => PixelSize | null;

/** Null, too, for what only begins like a picture. */
export function readRasterSize(format: Exclude<DrawableFormat, 'svg'>, bytes: Uint8Array): PixelSize | null {
  try {
    return READERS[format](bytes, new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength));
  } catch (error) {
    if (error instanceof RangeError) return null; // read beyond the end
    throw error;
  }
}

const READERS: Readonly<Record<Exclude<DrawableFormat, 'svg'>, SizeReader>> = {
  png: readPng,
  jpeg: readJpeg,
  webp: readWebp,
  avif: readAvif,
  gif: readGif,
  ico: readIco,
  bmp: (_, view) => readBitmap(view, 14, view.getUint32(10, true)),
};

const PNG_HEAD = 8;
const PIXEL_CHUNKS: readonly string[] = ['IHDR', 'PLTE', 'IDAT'];

function readPng(bytes: Uint8Array, view: DataView): PixelSize | null {
  let hasPixels = false;
  if (readLetters(bytes, PNG_HEAD + 4) !== 'IHDR') return null; // Apple's tools write such for telephones
  for (let at = PNG_HEAD; ; ) {
    const length = view.getUint32(at);
    const type = readLetters(bytes, at + 4);
    if (type === 'IEND') break;
    const end = at + 8 + length;
    // Without these chunks nothing is drawn; what is wrong in others is passed over.
    if (PIXEL_CHUNKS.includes(type) && getCrc32(bytes.subarray(at + 4, end)) !== view.getUint32(end)) return null;
    hasPixels ||= type === 'IDAT';
    at = end + 4;
  }
  return hasPixels ? { width: view.getUint32(PNG_HEAD + 8), height: view.getUint32(PNG_HEAD + 12) } : null;
}

const JPEG_PIXELS = 0xda;
const JPEG_END = 0xd9;
/** Other kinds of JPEG are for doctors and archives: no page draws them. */
const JPEG_FRAMES: readonly number[] = [0xc0, 0xc1, 0xc2, 0xc9, 0xca];

function readJpeg(bytes: Uint8Array, view: DataView): PixelSize | null {
  let size: PixelSize | null = null;
  for (let at = 2; ; ) {
    at = bytes.indexOf(0xff, at);
    if (at < 0) return null;
    const marker = view.getUint8(at + 1);
    if (marker === JPEG_PIXELS) return hasJpegEnd(bytes, at) || hasAllJpegPixels(bytes, view) ? size : null;
    if (JPEG_FRAMES.includes(marker)) size = { height: view.getUint16(at + 5), width: view.getUint16(at + 7) };
    const isAlone = marker === 0xff || marker < 0xc0 || (marker >= 0xd0 && marker <= 0xd8);
    at += isAlone ? 1 : 2 + view.getUint16(at + 2);
  }
}

function hasJpegEnd(bytes: Uint8Array, start: number): boolean {
  for (let at = bytes.lastIndexOf(JPEG_END); at > start; at = bytes.lastIndexOf(JPEG_END, at - 1)) {
    if (bytes[at - 1] === 0xff) return true;
  }
  return false;
}

function readWebp(bytes: Uint8Array, view: DataView): PixelSize | null {
  const length = view.getUint32(4, true) + 8;
  if (length <= 20 || length > bytes.length) return null;
  switch (readLetters(bytes, 12)) {
    case 'VP8 ':
      return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
    case 'VP8L': {
      const sides = view.getUint32(21, true);
      return { width: (sides & 0x3fff) + 1, height: ((sides >>> 14) & 0x3fff) + 1 };
    }
    case 'VP8X':
      return { width: readUint24(view, 24) + 1, height: readUint24(view, 27) + 1 };
    default:
      return null;
  }
}

const readUint24 = (view: DataView, at: number) => view.getUint16(at, true) | (view.getUint8(at + 2) << 16);

const AVIF_BOXES: readonly string[] = ['ftyp', 'meta', 'mdat', 'moov', 'free', 'skip', 'uuid', 'idat'];

/** The file is a row of boxes; the size stands in one of the first, among the descriptions of its pictures. */
function readAvif(bytes: Uint8Array, view: DataView): PixelSize | null {
  const brands = readLetters(bytes, 8, Math.min(view.getUint32(0), 256) - 8);
  if (!/avif|avis/.test(brands)) return null; // photos of telephones begin alike
  let size: PixelSize | null = null;
  for (let at = 0; at + 8 <= bytes.length; ) {
    const type = readLetters(bytes, at + 4);
    const given = view.getUint32(at);
    const length = given === 1 ? Number(view.getBigUint64(at + 8)) : given || bytes.length - at;
    if (length < 8 || !AVIF_BOXES.includes(type)) break; // something behind the end
    if (at + length > bytes.length) return null;
    if (type === 'meta') size = readLargestPicture(bytes, view, at, at + length);
    at += length;
  }
  return size;
}

function readLargestPicture(bytes: Uint8Array, view: DataView, from: number, to: number): PixelSize | null {
  let largest: PixelSize | null = null;
  for (let at = bytes.indexOf(0x69, from); at >= 0 && at + 16 <= to; at = bytes.indexOf(0x69, at + 1)) {
    if (readLetters(bytes, at) !== 'ispe') continue;
    const size = { width: view.getUint32(at + 8), height: view.getUint32(at + 12) };
    if (!largest || size.width * size.height > largest.width * largest.height) largest = size;
  }
  return largest;
}

function readGif(_: Uint8Array, view: DataView): PixelSize | null {
  const skipColors = (at: number, flags: number) => at + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  const skipBlocks = (from: number) => {
    let at = from;
    while (view.getUint8(at) > 0) at += view.getUint8(at) + 1;
    return at + 1;
  };
  let hasPicture = false;
  let at = skipColors(13, view.getUint8(10));
  while (at < view.byteLength) {
    const kind = view.getUint8(at);
    if (kind === 0x21) at = skipBlocks(at + 2);
    else if (kind === 0x2c) {
      at = skipBlocks(skipColors(at + 10, view.getUint8(at + 9)) + 1);
      hasPicture = true;
    } else break;
  }
  return hasPicture ? { width: view.getUint16(6, true), height: view.getUint16(8, true) } : null;
}

/** The largest of the pictures in it. Each is a PNG, or a bitmap without its file's head. */
function readIco(bytes: Uint8Array, view: DataView): PixelSize | null {
  const sizes: (PixelSize | null)[] = [];
  for (let entry = 0; entry < view.getUint16(4, true); entry++) {
    const length = view.getUint32(6 + 16 * entry + 8, true);
    const start = view.getUint32(6 + 16 * entry + 12, true);
    if (start + length > bytes.length) return null;
    const picture = bytes.subarray(start, start + length);
    const isPng = picture[0] === 137 && readLetters(picture, 1, 3) === 'PNG';
    sizes.push(isPng ? readRasterSize('png', picture) : readBitmap(view, start));
  }
  const [largest = null] = sizes.toSorted((a, b) => countPixels(b) - countPixels(a));
  return sizes.includes(null) ? null : largest;
}

const countPixels = (size: PixelSize | null) => (size ? size.width * size.height : 0);

/** Uncompressed, or with each pixel's colours where masks say. */
const PLAIN_BITMAPS: readonly number[] = [0, 3, 6];
const COMPRESSED_BITMAPS: readonly number[] = [1, 2];

/** Without `pixels`, the place where they begin, it is one in an icon. */
function readBitmap(view: DataView, head: number, pixels?: number): PixelSize | null {
  const isOld = view.getUint32(head, true) === 12;
  const width = isOld ? view.getUint16(head + 4, true) : view.getInt32(head + 4, true);
  const height = Math.abs(isOld ? view.getInt16(head + 6, true) : view.getInt32(head + 8, true));
  if (pixels === undefined) return { width, height: height / 2 };
  const bits = view.getUint16(head + (isOld ? 10 : 14), true);
  const compression = isOld ? 0 : view.getUint32(head + 16, true);
  if (COMPRESSED_BITMAPS.includes(compression)) return pixels < view.byteLength ? { width, height } : null;
  const length = Math.ceil((width * bits) / 32) * 4 * height;
  return PLAIN_BITMAPS.includes(compression) && pixels + length <= view.byteLength ? { width, height } : null;
}

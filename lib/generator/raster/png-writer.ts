// Writes PNG files. The page engine's own encoder knows no palettes and no colour without alpha, and its files are
// several times larger.
import { readWords } from './pixel-words';
import type { IndexedImage } from './quantizer/quantize';

const SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10];
const RGB = 2;
const PALETTE = 3;
const RGBA = 6;

interface Size {
  readonly width: number;
  readonly height: number;
}

export function writeRgbaPng(image: ImageData): Promise<Blob> {
  return writePng(image, 8, RGBA, [], filterRows(image));
}

/** The image over white, without an alpha channel. */
export function writeOpaquePng(image: ImageData): Promise<Blob> {
  const { width, height } = image;
  const pixels = readWords(image);
  const rows = new Uint8Array((width * 3 + 1) * height);
  let at = 0;
  for (let pixel = 0; pixel < pixels.length; pixel++) {
    // Each row begins with a filter byte, 0 for none.
    if (pixel % width === 0) at++;
    const color = pixels[pixel] ?? 0;
    const alpha = color >>> 24;
    const white = 255 * (255 - alpha) + 127;
    rows[at++] = ((color & 255) * alpha + white) / 255;
    rows[at++] = (((color >>> 8) & 255) * alpha + white) / 255;
    rows[at++] = (((color >>> 16) & 255) * alpha + white) / 255;
  }
  return writePng(image, 8, RGB, [], rows);
}

export function writePalettePng(size: Size, { palette, indices }: IndexedImage): Promise<Blob> {
  const depth = [1, 2, 4].find((bits) => palette.length <= 1 << bits) ?? 8;
  const colors = Uint8Array.from(
    { length: palette.length * 3 },
    (_, at) => (palette[Math.floor(at / 3)] ?? 0) >>> ((at % 3) * 8),
  );
  const alphas = Uint8Array.from(palette, (color) => color >>> 24).filter((alpha) => alpha < 255);
  const chunks = [createChunk('PLTE', colors), ...(alphas.length > 0 ? [createChunk('tRNS', alphas)] : [])];
  return writePng(size, depth, PALETTE, chunks, packIndices(indices, size.width, depth));
}

/** Rows of indices, several to a byte when few bits do, each row behind its filter byte. */
function packIndices(indices: Uint8Array, width: number, depth: number): Uint8Array<ArrayBuffer> {
  const stride = Math.ceil((width * depth) / 8) + 1;
  const rows = new Uint8Array(stride * (indices.length / width));
  for (let start = 0, row = 1; start < indices.length; start += width, row += stride) {
    if (depth === 8) {
      rows.set(indices.subarray(start, start + width), row);
      continue;
    }
    for (let x = 0; x < width; x++) {
      const bit = x * depth;
      const at = row + (bit >> 3);
      rows[at] = (rows[at] ?? 0) | ((indices[start + x] ?? 0) << (8 - depth - (bit & 7)));
    }
  }
  return rows;
}

/** Stores each row as it is or as differences to the pixels before or above, whichever gives the smallest bytes. */
function filterRows({ data, width, height }: ImageData): Uint8Array<ArrayBuffer> {
  const length = width * 4;
  const rows = new Uint8Array((length + 1) * height);
  for (let y = 0; y < height; y++) {
    const start = y * length;
    const above = y === 0 ? -1 : start - length;
    let [plain, before, up] = [0, 0, 0];
    for (let x = 0; x < length; x++) {
      const value = data[start + x] ?? 0;
      plain += distanceFromZero(value);
      before += distanceFromZero(value - (x < 4 ? 0 : (data[start + x - 4] ?? 0)));
      up += distanceFromZero(value - (above < 0 ? 0 : (data[above + x] ?? 0)));
    }
    const filter = plain <= before && plain <= up ? 0 : before <= up ? 1 : 2;
    let at = y * (length + 1);
    rows[at++] = filter;
    for (let x = 0; x < length; x++) {
      const value = data[start + x] ?? 0;
      if (filter === 0) rows[at++] = value;
      else if (filter === 1) rows[at++] = value - (x < 4 ? 0 : (data[start + x - 4] ?? 0));
      else rows[at++] = value - (above < 0 ? 0 : (data[above + x] ?? 0));
    }
  }
  return rows;
}

/** A difference wraps around at 256: 255 is as near to 0 as 1. */
function distanceFromZero(difference: number): number {
  return Math.abs((difference << 24) >> 24);
}

async function writePng(
  { width, height }: Size,
  depth: number,
  colorType: number,
  chunks: readonly Uint8Array<ArrayBuffer>[],
  rows: Uint8Array<ArrayBuffer>,
): Promise<Blob> {
  const header = new DataView(new ArrayBuffer(13));
  header.setUint32(0, width);
  header.setUint32(4, height);
  header.setUint8(8, depth);
  header.setUint8(9, colorType);
  const parts = [
    Uint8Array.from(SIGNATURE),
    createChunk('IHDR', new Uint8Array(header.buffer)),
    ...chunks,
    createChunk('IDAT', await deflate(rows)),
    createChunk('IEND', new Uint8Array()),
  ];
  return new Blob(parts, { type: 'image/png' });
}

function createChunk(type: string, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const chunk = new Uint8Array(data.length + 12);
  const view = new DataView(chunk.buffer);
  view.setUint32(0, data.length);
  new TextEncoder().encodeInto(type, chunk.subarray(4));
  chunk.set(data, 8);
  view.setUint32(data.length + 8, calculateCrc(chunk.subarray(4, data.length + 8)));
  return chunk;
}

async function deflate(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array> {
  const stream = new CompressionStream('deflate');
  // Writing at once is many times faster than piping a Blob's stream.
  const writer = stream.writable.getWriter();
  const written = writer.write(bytes).then(() => writer.close());
  const [compressed] = await Promise.all([new Response(stream.readable).arrayBuffer(), written]);
  return new Uint8Array(compressed);
}

const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value;
});

function calculateCrc(bytes: Uint8Array): number {
  let crc = 0xffffffff;
  for (const byte of bytes) crc = (crc >>> 8) ^ (CRC_TABLE[(crc ^ byte) & 255] ?? 0);
  return ~crc >>> 0;
}

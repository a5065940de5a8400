// Writes PNG files. The browser's own encoder supports neither palettes nor RGB without alpha, and its files are
// several times larger.
import { getCrc32 } from '@/lib/utils/crc32';
import { joinBytes } from '@/lib/utils/image/file-bytes';
import type { ImageKernels, IndexedImage } from './kernels/kernels';
import type { FileBytes, PixelImage, Size } from './recipes';

export const PNG_SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10];
const RGB = 2;
const PALETTE = 3;
const RGBA = 6;

export function writeRgbaPng(kernels: ImageKernels, image: PixelImage): Promise<FileBytes> {
  return writePng(image, 8, RGBA, [], kernels.writeRgbaRows(image));
}

/** Writes the image over white, without an alpha channel. */
export function writeOpaquePng(kernels: ImageKernels, image: PixelImage): Promise<FileBytes> {
  return writePng(image, 8, RGB, [], kernels.writeOpaqueRows(image));
}

export function writePalettePng(image: IndexedImage): Promise<FileBytes> {
  const { palette, indices, width } = image;
  const depth = [1, 2, 4].find((bits) => palette.length <= 1 << bits) ?? 8;
  const colors = Uint8Array.from(
    { length: palette.length * 3 },
    (_, index) => (palette[Math.floor(index / 3)] ?? 0) >>> ((index % 3) * 8),
  );
  const alphas = Uint8Array.from(palette, (color) => color >>> 24).filter((alpha) => alpha < 255);
  const chunks = [createChunk('PLTE', colors), ...(alphas.length > 0 ? [createChunk('tRNS', alphas)] : [])];
  return writePng(image, depth, PALETTE, chunks, packIndices(indices, width, depth));
}

/** Packs the indices into rows, several to a byte when few bits suffice. Each row starts with its filter byte. */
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
      const offset = row + (bit >> 3);
      rows[offset] = (rows[offset] ?? 0) | ((indices[start + x] ?? 0) << (8 - depth - (bit & 7)));
    }
  }
  return rows;
}

async function writePng(
  { width, height }: Size,
  depth: number,
  colorType: number,
  chunks: readonly Uint8Array<ArrayBuffer>[],
  rows: Uint8Array<ArrayBuffer>,
): Promise<FileBytes> {
  const header = new DataView(new ArrayBuffer(13));
  header.setUint32(0, width);
  header.setUint32(4, height);
  header.setUint8(8, depth);
  header.setUint8(9, colorType);
  const parts = [
    Uint8Array.from(PNG_SIGNATURE),
    createChunk('IHDR', new Uint8Array(header.buffer)),
    ...chunks,
    createChunk('IDAT', await deflate(rows)),
    createChunk('IEND', new Uint8Array()),
  ];
  return { bytes: joinBytes(parts), type: 'image/png' };
}

export function createChunk(type: string, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const chunk = new Uint8Array(data.length + 12);
  const view = new DataView(chunk.buffer);
  view.setUint32(0, data.length);
  new TextEncoder().encodeInto(type, chunk.subarray(4));
  chunk.set(data, 8);
  view.setUint32(data.length + 8, getCrc32(chunk.subarray(4, data.length + 8)));
  return chunk;
}

async function deflate(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array> {
  const stream = new CompressionStream('deflate');
  // A single write is many times faster than piping a Blob's stream.
  const writer = stream.writable.getWriter();
  const written = writer.write(bytes).then(() => writer.close());
  const [compressed] = await Promise.all([new Response(stream.readable).arrayBuffer(), written]);
  return new Uint8Array(compressed);
}

import { zlibSync } from 'fflate';
import svg2ttf from 'svg2ttf';
import { SERVICE_ORIGIN } from '@/config/deployment';

export interface IconFont {
  readonly ttf: Uint8Array<ArrayBuffer>;
  readonly woff: Uint8Array<ArrayBuffer>;
}

/** The font of an SVG font document, in both formats. */
export function writeIconFont(svgFont: string): IconFont {
  // Without the date, equal icons give equal files.
  const { buffer } = svg2ttf(svgFont, { ts: 0, description: 'Icons made with Glimbra', url: SERVICE_ORIGIN });
  const ttf = new Uint8Array(buffer);
  return { ttf, woff: wrapAsWoff(ttf) };
}

const align = (length: number) => (length + 3) & ~3;

/** Each table is compressed by itself. */
function wrapAsWoff(ttf: Uint8Array): Uint8Array<ArrayBuffer> {
  const font = new DataView(ttf.buffer, ttf.byteOffset);
  const count = font.getUint16(4);
  let size = 44 + 20 * count;
  let plainSize = 12 + 16 * count;
  const tables = Array.from({ length: count }, (_, index) => {
    const read = (at: number) => font.getUint32(12 + 16 * index + at);
    const plain = ttf.subarray(read(8), read(8) + read(12));
    const packed = zlibSync(plain);
    const bytes = packed.length < plain.length ? packed : plain;
    const start = size;
    size += align(bytes.length);
    plainSize += align(plain.length);
    return { bytes, start, entry: [read(0), start, bytes.length, plain.length, read(4)] };
  });
  const woff = new Uint8Array(size);
  const view = new DataView(woff.buffer);
  const head = [0x774f4646, font.getUint32(0), size, count << 16, plainSize, 1 << 16, 0, 0, 0, 0, 0];
  for (const [at, word] of [...head, ...tables.flatMap(({ entry }) => entry)].entries()) view.setUint32(4 * at, word);
  for (const { bytes, start } of tables) woff.set(bytes, start);
  return woff;
}

import { zlibSync } from 'fflate';
import svg2ttf from 'svg2ttf';
import svgpath from 'svgpath';
import { SERVICE_ORIGIN } from '@/config/deployment';
import { escapeMarkup } from '@/lib/utils/escape-markup';
import { splitSvg } from '../svg-document';

export interface IconFont {
  readonly ttf: Uint8Array<ArrayBuffer>;
  readonly woff: Uint8Array<ArrayBuffer>;
}

export interface Glyph {
  readonly name: string;
  readonly fileName: string;
  readonly codePoint: number;
  /** The side of the square that contains the icon. */
  readonly size: number;
  readonly svg: string;
}

const EM = 1024;
const ASCENT = 896;

export function writeIconFont(glyphs: readonly Glyph[]): IconFont {
  const elements = glyphs.map(
    (glyph) =>
      `<glyph glyph-name="${glyph.fileName}" unicode="&#${glyph.codePoint};" horiz-adv-x="${EM}" d="${drawGlyph(glyph)}"/>`,
  );
  const svgFont = `<svg xmlns="http://www.w3.org/2000/svg"><defs><font id="glimbra-icons" horiz-adv-x="${EM}">
<font-face font-family="Glimbra Icons" units-per-em="${EM}" ascent="${ASCENT}" descent="${ASCENT - EM}"/>
<missing-glyph horiz-adv-x="${EM}"/>
${elements.join('\n')}
</font></defs></svg>`;
  // Without a timestamp, equal icons result in equal files.
  const { buffer } = svg2ttf(svgFont, { ts: 0, description: 'Icons made with Glimbra', url: SERVICE_ORIGIN });
  const ttf = new Uint8Array(buffer);
  return { ttf, woff: wrapAsWoff(ttf) };
}

/** Maps the icon's square to the em square, whose y axis points up. */
function drawGlyph({ svg, size, name }: Glyph): string {
  const paths = listOutlines(svg).map(({ path, transforms }) =>
    transforms
      .reduce((outline, transform) => outline.transform(transform), svgpath(path))
      .scale(EM / size, -EM / size)
      .translate(0, ASCENT)
      .round(2)
      .toString(),
  );
  const glyph = paths.filter(Boolean).join(' ');
  if (!glyph) throw new Error(`Empty glyph: ${name}`);
  return escapeMarkup(glyph);
}

interface Outline {
  readonly path: string;
  /** The transforms of the path and its ancestors, innermost first. */
  readonly transforms: readonly string[];
}

function listOutlines(svg: string): Outline[] {
  const outlines: Outline[] = [];
  const openTransforms: string[] = [];
  const tags = splitSvg(svg).content.matchAll(/<(\/?)(\w+)([^>]*?)(\/?)>/g);
  for (const [, isEnd, name, attributes = '', isEmpty] of tags) {
    const read = (wanted: string) => new RegExp(` ${wanted}="([^"]*)"`).exec(attributes)?.[1] ?? '';
    if (isEnd) openTransforms.shift();
    else openTransforms.unshift(read('transform'));
    if (name === 'path' && !isEnd) outlines.push({ path: read('d'), transforms: [...openTransforms] });
    if (isEmpty) openTransforms.shift();
  }
  return outlines;
}

const align = (length: number) => (length + 3) & ~3;

function wrapAsWoff(ttf: Uint8Array): Uint8Array<ArrayBuffer> {
  const font = new DataView(ttf.buffer, ttf.byteOffset);
  const count = font.getUint16(4);
  let size = 44 + 20 * count;
  let plainSize = 12 + 16 * count;
  const tables = Array.from({ length: count }, (_, index) => {
    const read = (offset: number) => font.getUint32(12 + 16 * index + offset);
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
  for (const [i, word] of [...head, ...tables.flatMap(({ entry }) => entry)].entries()) view.setUint32(4 * i, word);
  for (const { bytes, start } of tables) woff.set(bytes, start);
  return woff;
}

import type { IconSetCrop } from '../crops';
import { iconWorkers } from '../worker';
import type { Glyph, IconFont } from '../worker/write-font';
import type { ExportFile } from '../worker/write-zip';

/** The number of code points in the private use area that begins at `FIRST_CODE_POINT`. */
const ICONS_PER_FONT = 6400;
const FIRST_CODE_POINT = 0xe000;

/** Returns an icon's code point and font. They follow from its index, and so are the same in each export. */
export function findGlyph(index: number) {
  const number = Math.floor(index / ICONS_PER_FONT) + 1;
  const suffix = number === 1 ? '' : `-${number}`;
  return {
    codePoint: (FIRST_CODE_POINT + (index % ICONS_PER_FONT)).toString(16),
    file: `iconfont${suffix}`,
    family: number === 1 ? 'Glimbra Icons' : `Glimbra Icons ${number}`,
  };
}

/** Creates the fonts, and the style sheet that gives each icon a class. */
export async function makeFontFiles(crops: readonly IconSetCrop[], signal?: AbortSignal): Promise<ExportFile[]> {
  const files: ExportFile[] = [];
  const rules = ['.glimbra{font-style:normal;font-weight:normal;line-height:1;display:inline-block}'];
  const fonts = Map.groupBy(crops, ({ index }) => findGlyph(index).file);
  for (const [file, icons] of fonts) {
    signal?.throwIfAborted();
    const { ttf, woff } = await buildIconSetFont(icons, signal);
    files.push([`${file}.ttf`, new Blob([ttf], { type: 'font/ttf' })]);
    files.push([`${file}.woff`, new Blob([woff], { type: 'font/woff' })]);
    const { family } = findGlyph(icons[0]?.index ?? 0);
    const source = `url("${file}.woff") format("woff"),url("${file}.ttf") format("truetype")`;
    rules.push(`@font-face{font-family:"${family}";src:${source};font-display:block}`);
    for (const { fileName, index } of icons) {
      const { codePoint } = findGlyph(index);
      rules.push(`.${fileName}{font-family:"${family}"!important}.${fileName}::before{content:"\\${codePoint}"}`);
    }
  }
  return [...files, ['iconfont.css', new Blob([`${rules.join('\n')}\n`], { type: 'text/css' })]];
}

export async function buildIconSetFont(crops: readonly IconSetCrop[], signal?: AbortSignal): Promise<IconFont> {
  const glyphs = crops.map(({ svg, name, fileName, size, index }): Glyph => {
    if (!svg) throw new Error('Vectorize icons before creating a font');
    return { name, fileName, codePoint: Number.parseInt(findGlyph(index).codePoint, 16), size, svg };
  });
  return iconWorkers.run({ task: 'font', glyphs }, signal);
}

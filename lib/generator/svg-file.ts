// SVG files come in any encoding, and some without a size. Renders and previews get them all alike.
export const SVG = 'image/svg+xml';

/** What page engines take for the size of a drawing that names none. */
const DEFAULT_SIZE = { width: '300', height: '150' } as const;

/** The file in UTF-8, with a size. */
export async function readSvgFile(file: Blob): Promise<Blob> {
  return new Blob([completeSize(decode(new Uint8Array(await file.arrayBuffer())))], { type: SVG });
}

function decode(bytes: Uint8Array): string {
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 200));
  const [declaration, , encoding = 'utf-8'] = /^<\?xml[^>]*?\sencoding=(["'])([^"']+)\1/.exec(head) ?? [];
  const isUtf16 = (bytes[0] === 0xff && bytes[1] === 0xfe) || (bytes[0] === 0xfe && bytes[1] === 0xff);
  // What is read letter by letter up to here is no UTF-16, though programs that have converted a text still say so.
  const said = /^utf-?16/i.test(encoding) ? 'utf-8' : encoding;
  const label = isUtf16 ? (bytes[0] === 0xff ? 'utf-16le' : 'utf-16be') : said;
  const text = createDecoder(label).decode(bytes);
  // The text is no longer written in what the file says.
  return declaration || isUtf16 ? text.replace(/^(<\?xml[^>]*?)\sencoding=(["'])[^"']+\2/, '$1') : text;
}

function createDecoder(label: string): TextDecoder {
  try {
    return new TextDecoder(label);
  } catch {
    return new TextDecoder(); // nobody knows this encoding
  }
}

/** Without a size, each place would show another part of the drawing. */
function completeSize(text: string): string {
  const drawing = new DOMParser().parseFromString(text, SVG);
  const root = drawing.documentElement;
  if (root.localName !== 'svg' || root.hasAttribute('viewBox')) return text;
  const missing = (['width', 'height'] as const).filter(
    (side) => !/^\s*[\d.]/.test(root.getAttribute(side) ?? '') || /%\s*$/.test(root.getAttribute(side) ?? ''),
  );
  if (missing.length === 0) return text;
  for (const side of missing) root.setAttribute(side, DEFAULT_SIZE[side]);
  return new XMLSerializer().serializeToString(drawing);
}

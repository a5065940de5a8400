/** Image files as users and attackers import them: some that must be drawn, and some that must be refused. */
import { gzipSync } from 'node:zlib';
import sharp from 'sharp';

const SVG = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 20 20"';
const RED = '<rect width="20" height="20" fill="red"/>';
/**
 * The red square fills the whole view box, so there is something to see even when `content` draws
 * nothing.
 */
const svg = (content: string) => `<svg ${SVG}>${RED}${content}</svg>`;

/** Ten elements, each of which draws the one before it ten times: ten billion shapes in all. */
const multiply = (draw: (id: number) => string, wrap: (id: number, content: string) => string) =>
  Array.from({ length: 10 }, (_, id) => wrap(id, (id === 0 ? RED : draw(id - 1)).repeat(10))).join('');
/**
 * In `multiply`, `a0` holds ten red squares and `a1` draws `a0` ten times, which makes 100. `a9`
 * thus stands for 10 to the power of 10.
 */
const group = (id: number, content: string) => `<g id="a${id}">${content}</g>`;

/** SVGs that never finish, each for a different reason. All end in the same timeout after ten seconds. */
export const ENDLESS_SVGS: Readonly<Record<string, string>> = {
  'uses.svg': svg(multiply((id) => `<use href="#a${id}"/>`, group)),
  'styled-masks.svg': svg(
    `<style>${Array.from({ length: 10 }, (_, id) => `.m${id}{mask:url(#a${id})}`).join('')}</style>${multiply(
      (id) => `<rect width="20" height="20" class="m${id}"/>`,
      (id, content) => `<mask id="a${id}">${content}</mask>`,
    )}<rect width="20" height="20" class="m9"/>`,
  ),
  'columns.svg': svg(
    `<foreignObject width="20" height="20"><div xmlns="http://www.w3.org/1999/xhtml" style="columns:9999;height:1px">${'a<br/>'.repeat(9999)}</div></foreignObject>`,
  ),
  'dashes.svg': svg(`<g style="stroke:red;stroke-dasharray:.0001">${'<path d="M0 0 20 20"/>'.repeat(5000)}</g>`),
};

/**
 * Drawings that must be accepted although they are large, deep or unusual. `references.svg` has
 * 2.4 million characters of references, `deep.svg` nests 4000 groups, and `itself.svg` has a group
 * that refers to itself. The é of `latin.svg` must be stored as the single byte 0xe9 to agree with
 * its declaration, so `createSampleFiles` encodes this one differently.
 */
const VALID_SVGS: Readonly<Record<string, string>> = {
  'plain.svg': svg(''),
  'empty-style.svg': svg('<style/>'),
  'shadows.svg': svg('<g style="filter:drop-shadow(0 0 1px red)"><path d="M0 0h1v1z"/></g>'.repeat(400)),
  'latin.svg': `<?xml version="1.0" encoding="ISO-8859-1"?>${svg('<text>caf\xe9</text>')}`,
  'disguised-uses.svg': svg(multiply((id) => `<use href=" &#35;%61${id}"/>`, group)),
  'filters.svg': svg(
    `<filter id="f">${'<feGaussianBlur stdDeviation="9"/>'.repeat(100)}</filter>${'<g filter="url(#f)"><path/></g>'.repeat(1000)}`,
  ),
  'itself.svg': svg('<g id="a"><use href="#a"/><use href="#a"/></g>'),
  'references.svg': svg(`<text>${'&lt;'.repeat(600_000)}</text>`),
  'deep.svg': svg('<g>'.repeat(4000) + '</g>'.repeat(4000)),
  'head.svg': `<?xml version="1.0"?>\n<!-- ${'made by hand '.repeat(400)}-->\n<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd" [<!ENTITY ns "http://www.w3.org/2000/svg">]>\n<svg xmlns="&ns;" width="20" height="20">${RED}</svg>`,
  'outside.svg': `<!DOCTYPE svg [<!ENTITY x SYSTEM "file:///etc/passwd">]>${svg('<text>&x;</text>')}`,
  'prefixed.svg': `<s:svg xmlns:s="http://www.w3.org/2000/svg" width="20" height="20"><s:rect width="20" height="20"/></s:svg>`,
  'dashed.svg': svg('<path stroke="red" stroke-dasharray="1 .5" d="M0 0h9v9z"/>'.repeat(5000)),
  'wide.svg': `<svg xmlns="http://www.w3.org/2000/svg" width="20000" height="20000">${RED}</svg>`,
  'busy.svg': svg(
    `<defs><linearGradient id="l"><stop/></linearGradient><clipPath id="c">${RED}</clipPath></defs>${'<path fill="url(#l)" clip-path="url(#c)" d="M0 0h1v1z"/>'.repeat(20_000)}`,
  ),
};

/**
 * Each breaks one rule. `cut.svg` loses the closing tag and three more characters, so it ends
 * inside an attribute. XML allows no line break before its declaration, no double hyphen in a
 * comment and no control character such as 0x1f, not even as a reference. In `late-prefix.svg` the
 * prefix is declared on a group that has already been closed when it is used.
 */
const BROKEN_SVGS: Readonly<Record<string, string>> = {
  'page.svg': '<!DOCTYPE html><html><body><svg xmlns="http://www.w3.org/2000/svg"/></body></html>',
  'cut.svg': svg('').slice(0, -9),
  'nameless.svg': `<svg width="20" height="20">${RED}</svg>`,
  'late-declaration.svg': `\n<?xml version="1.0"?>${svg('')}`,
  'loose-comment.svg': svg('<!-- a -- b -->'),
  'loose.svg': svg('<text>a & b</text>'),
  'control-sign.svg': svg('<text>&#x1f;</text>'),
  'unknown-entity.svg': svg('<text>&nbsp;</text>'),
  'unknown-prefix.svg': svg('<a x:href="#a"/>'),
  'late-prefix.svg': svg('<g xmlns:x="urn:x"/><x:a/>'),
};

/**
 * The name may contradict the content: `photo.txt` holds a PNG, and `photo.png` a JPEG.
 */
export interface SampleFile {
  readonly name: string;
  readonly bytes: Buffer<ArrayBuffer>;
  /** The actual type of the image. Null when the file must be refused. */
  readonly mimeType: string | null;
}

/** One file of each kind, small enough to be recreated for each test. */
export async function createSampleFiles(): Promise<readonly SampleFile[]> {
  // A computed pattern instead of random noise, so each run starts from the same pixels.
  const pixels = Buffer.from(Array.from({ length: 120 * 90 * 3 }, (_, index) => (index * index) % 251));
  // A function, because a `sharp` object keeps the settings made on it. Each format needs a new
  // one.
  const photo = () => sharp(pixels, { raw: { width: 120, height: 90, channels: 3 } });
  // `as const` makes each entry a tuple, so that the type and the bytes can be taken apart below
  // without becoming a union.
  const rasters = {
    png: ['image/png', await photo().png().toBuffer()],
    jpg: ['image/jpeg', await photo().jpeg().toBuffer()],
    webp: ['image/webp', await photo().webp().toBuffer()],
    avif: ['image/avif', await photo().avif({ effort: 0 }).toBuffer()],
    gif: ['image/gif', await photo().gif({ effort: 1 }).toBuffer()],
    bmp: ['image/bmp', createBitmap(await photo().ensureAlpha().raw().toBuffer(), 120, 90)],
    ico: ['image/x-icon', createIcon(await photo().resize(48, 48).png().toBuffer())],
  } as const;
  // `Buffer.from` copies the bytes. Without that, the files cut with `subarray` would be views of
  // the same memory, and a change to one would show in others.
  const drawn = (name: string, mimeType: string, bytes: Buffer) => ({ name, mimeType, bytes: Buffer.from(bytes) });
  const refused = (name: string, bytes: Buffer | string) => ({ name, mimeType: null, bytes: Buffer.from(bytes) });
  const [png, jpeg] = [rasters.png[1], rasters.jpg[1]];
  // Each format gives four files: whole, with 495 bytes of text behind its end, cut in half, and
  // cut after 24 bytes. Then come single cases. The two bytes missing from the `unended` photos
  // are the end mark of a JPEG. A changed byte leaves a JPEG drawable, but no longer fits the
  // checksum of a PNG's chunk.
  return [
    ...Object.entries(rasters).flatMap(([ending, [mimeType, bytes]]) => [
      drawn(`whole.${ending}`, mimeType, bytes),
      drawn(`longer.${ending}`, mimeType, Buffer.concat([bytes, Buffer.from('more '.repeat(99))])),
      refused(`half.${ending}`, bytes.subarray(0, bytes.length / 2)),
      refused(`head.${ending}`, bytes.subarray(0, 24)),
    ]),
    drawn('photo.png', 'image/jpeg', jpeg),
    drawn('photo', 'image/jpeg', jpeg),
    drawn('photo.txt', 'image/png', png),
    drawn('flaw.jpg', 'image/jpeg', withChangedByte(jpeg, jpeg.length - 900)),
    drawn('unended.jpg', 'image/jpeg', jpeg.subarray(0, -2)),
    drawn('other-brand.avif', 'image/avif', withText(rasters.avif[1], 8, 'miaf')),
    drawn('unended-2.jpg', 'image/jpeg', (await photo().jpeg({ progressive: true }).toBuffer()).subarray(0, -2)),
    refused('flaw.png', withChangedByte(png, png.length >> 1)),
    refused('huge.png', createHugePng()),
    refused('empty.png', ''),
    refused('notes.png', 'These are only notes.'),
    refused('telephone.png', Buffer.from(png).fill('\0\0\0\x04CgBI', 8, 16, 'latin1')),
    refused('photo.heic', Buffer.from('\0\0\0\x18ftypheic\0\0\0\0mif1heic\0\0\0\x08mdat', 'latin1')),
    refused('photo-2.heic', Buffer.from('\0\0\0\x18ftypmif1\0\0\0\0mif1heic\0\0\0\x08mdat', 'latin1')),
    refused('scan.tiff', await photo().tiff().toBuffer()),
    refused('packed.svg', gzipSync(svg(''))),
    ...Object.entries(VALID_SVGS).map(([name, text]) =>
      drawn(name, 'image/svg+xml', Buffer.from(text, name === 'latin.svg' ? 'latin1' : 'utf8')),
    ),
    drawn('wide-letters.svg', 'image/svg+xml', Buffer.from(`\uFEFF${svg('')}`, 'utf16le')),
    ...Object.entries({ ...BROKEN_SVGS, ...ENDLESS_SVGS }).map(([name, text]) => refused(name, text)),
  ];
}

/**
 * Overwrites in place, so the length and all later offsets stay valid. At offset 8 of an AVIF,
 * behind the box's length and type, this replaces only the main brand. The list of compatible
 * brands remains.
 */
function withText(bytes: Buffer, offset: number, text: string): Buffer {
  const copy = Buffer.from(bytes);
  copy.write(text, offset, 'latin1');
  return copy;
}

function withChangedByte(bytes: Buffer, offset: number): Buffer {
  const copy = Buffer.from(bytes);
  // A byte that is already 85 becomes 86, so the copy differs from the input whatever stood there.
  copy[offset] = copy[offset] === 85 ? 86 : 85;
  return copy;
}

/** The header claims 100,000 pixels in each direction. */
function createHugePng(): Buffer {
  const chunk = (type: string, data: Buffer) => {
    const head = Buffer.alloc(4);
    head.writeUInt32BE(data.length);
    // The checksum covers the type and the data, whereas the length in `head` counts the data
    // alone.
    const body = Buffer.concat([Buffer.from(type), data]);
    return Buffer.concat([head, body, checksum(body)]);
  };
  // 0x000186a0 is 100,000, once for the width and once for the height. Then come 8 bits per pixel,
  // greyscale, and zeros for compression, filter and interlacing.
  const size = Buffer.from([0, 1, 0x86, 0xa0, 0, 1, 0x86, 0xa0, 8, 0, 0, 0, 0]);
  const signature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
  // Nine zero bytes can't hold such a picture, but every checksum fits. `readRasterSize` therefore
  // reports the full size, as it doesn't decode pixels.
  return Buffer.concat([
    signature,
    chunk('IHDR', size),
    chunk('IDAT', Buffer.alloc(9)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/**
 * The CRC-32 that PNG prescribes, computed bit by bit. It starts with all bits set and is inverted
 * at the end.
 */
function checksum(bytes: Buffer): Buffer {
  let sum = -1;
  for (const byte of bytes) {
    sum ^= byte;
    // The shift must be unsigned, because `>>` would copy the sign bit into the top.
    for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? (sum >>> 1) ^ 0xedb88320 : sum >>> 1;
  }
  const result = Buffer.alloc(4);
  // `~sum` is a signed number and may be negative, which `writeUInt32BE` would reject.
  result.writeInt32BE(~sum);
  return result;
}

/**
 * Needs four bytes per pixel. Rows are then multiples of four bytes long, as the format demands,
 * without any padding. For 120 × 90 that makes 43,200 bytes behind the head.
 */
function createBitmap(pixels: Buffer, width: number, height: number): Buffer {
  // 14 bytes of file head and 40 of picture head. What isn't written stays zero, which for the
  // compression at offset 30 means none.
  const head = Buffer.alloc(54);
  head.write('BM');
  head.writeUInt32LE(54 + pixels.length, 2);
  head.writeUInt32LE(54, 10);
  head.writeUInt32LE(40, 14);
  head.writeInt32LE(width, 18);
  head.writeInt32LE(height, 22);
  head.writeUInt16LE(1, 26);
  head.writeUInt16LE(32, 28);
  return Buffer.concat([head, pixels]);
}

function createIcon(png: Buffer): Buffer {
  // 6 bytes of head and one entry of 16 make 22, which is also the offset of the PNG given in the
  // entry. The sides are fixed at 48, so the PNG must have that size.
  const head = Buffer.from([0, 0, 1, 0, 1, 0, 48, 48, 0, 0, 1, 0, 32, 0, 0, 0, 0, 0, 22, 0, 0, 0]);
  head.writeUInt32LE(png.length, 14);
  return Buffer.concat([head, png]);
}

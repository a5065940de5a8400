/** Reads the tags of an XML text one by one, as strictly as the page engine: what it refuses is not drawn at all. */

export interface XmlTag {
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
}

export interface TagListener {
  readonly open: (tag: XmlTag) => void;
  readonly close: () => void;
  /** Told how many signs stand between two tags. */
  readonly write: (length: number) => void;
}

/** The text is no well-formed XML. */
export class XmlError extends Error {}
/** Its own abbreviations make it endlessly long. */
export class EndlessXmlError extends Error {}

const NAME = '[^\\s<>&"\'/=?!.\\-0-9][^\\s<>&"\'/=?!]*';
const OPENING = new RegExp(`<(${NAME})`, 'y');
const CLOSING = new RegExp(`</(${NAME})\\s*>`, 'y');
const ATTRIBUTE = new RegExp(`\\s+(${NAME})\\s*=\\s*(?:"([^"<]*)"|'([^'<]*)')`, 'y');
const END = /\s*(\/?)>/y;
const DOCTYPE =
  /<!DOCTYPE\s(?:[^[>"']|"[^"]*"|'[^']*')*(?:\[((?:<!--(?:[^-]|-(?!->))*-->|<(?!!--)|[^\]"'<]|"[^"]*"|'[^']*')*)\]\s*)?>/y;
const ENTITY = new RegExp(`<!ENTITY\\s+(${NAME})\\s+(?:"([^"]*)"|'([^']*)'|[^>]*)[^>]*>`, 'g');
const REFERENCE = new RegExp(`&(${NAME});`, 'g');
/** Also names of control signs, which no text may hold. */
const LOOSE_AMPERSAND =
  /&(?!(?:#\d+|#x[\da-fA-F]+|lt|gt|amp|quot|apos);)|&#(?:0*(?:[0-8]|1[124-9]|2\d|3[01])|x0*(?:[0-8bcef]|1[\da-f]));/i;
/** What a text may grow to by its abbreviations. */
const MAX_GROWTH = 8_388_608;

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for
const CONTROL_SIGN = /[\0-\x08\v\f\x0e-\x1f\uFFFE\uFFFF]/;

const SKIPPED = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
] as const;

/** Reads a text without abbreviations. Fails for what is no XML, or ends too early. */
export function readTags(text: string, { open, close, write }: TagListener): void {
  if (CONTROL_SIGN.test(text)) throw new XmlError('Unexpected sign');
  const parents: string[] = [];
  let hasRoot = false;
  let at = 0;
  const match = (pattern: RegExp) => {
    pattern.lastIndex = at;
    const found = pattern.exec(text);
    if (found) at = pattern.lastIndex;
    return found;
  };
  while (at < text.length) {
    const next = text.indexOf('<', at);
    const between = text.slice(at, next < 0 ? undefined : next);
    if (parents.length === 0 ? between.trim() : LOOSE_AMPERSAND.test(between)) throw new XmlError('Unexpected text');
    if (next < 0) break;
    write(between.length);
    at = next;
    const skipped = SKIPPED.find(([start]) => text.startsWith(start, at));
    if (skipped) {
      const end = text.indexOf(skipped[1], at + skipped[0].length);
      if (end < 0) throw new XmlError('Unexpected end');
      const isLateDeclaration = at > 0 && /^<\?xml\s/.test(text.slice(at, at + 6));
      const isLooseComment = skipped[1] === '-->' && text.indexOf('--', at + 4) < end;
      if (isLateDeclaration || isLooseComment) throw new XmlError('Unexpected sign');
      at = end + skipped[1].length;
      continue;
    }
    const closing = match(CLOSING);
    if (closing) {
      if (parents.pop() !== closing[1]) throw new XmlError('Unexpected closing tag');
      close();
      continue;
    }
    const name = match(OPENING)?.[1];
    if (!name || (hasRoot && parents.length === 0)) throw new XmlError('Unexpected tag');
    hasRoot = true;
    const attributes = new Map<string, string>();
    for (let found = match(ATTRIBUTE); found; found = match(ATTRIBUTE)) {
      const [, key = '', double, single = ''] = found;
      const value = double ?? single;
      if (attributes.has(key) || LOOSE_AMPERSAND.test(value)) throw new XmlError('Unexpected attribute');
      attributes.set(key, decodeSigns(value));
    }
    const end = match(END);
    if (!end) throw new XmlError('Unexpected sign in a tag');
    open({ name, attributes });
    if (end[1]) close();
    else parents.push(name);
  }
  if (!hasRoot || parents.length > 0) throw new XmlError('Unexpected end');
}

const SIGNS: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };

/** "&#35;" and "&#x23;" are other names for "#". */
export const decodeSigns = (text: string): string =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole, decimal, hex, name) => {
    if (name) return SIGNS[name] ?? whole;
    const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole;
  });

/** Drawing programs abbreviate the names of their formats in the document's head. Files elsewhere are never read. */
export function writeOutEntities(source: string): string {
  DOCTYPE.lastIndex = Math.max(0, source.indexOf('<!DOCTYPE'));
  const head = DOCTYPE.exec(source);
  if (!head) return source;
  const texts = new Map<string, string>();
  for (const [, name = '', double, single = ''] of (head[1] ?? '').matchAll(ENTITY)) {
    if (!texts.has(name)) texts.set(name, double ?? single);
  }
  let room = MAX_GROWTH;
  const writeOut = (text: string, parents: readonly string[]): string =>
    text.replace(REFERENCE, (reference, name: string) => {
      const meant = texts.get(name);
      if (Object.hasOwn(SIGNS, name) || meant === undefined) return reference;
      room -= meant.length + 1;
      if (room < 0 || parents.includes(name)) throw new EndlessXmlError('The text is endless');
      return writeOut(meant, [...parents, name]);
    });
  const start = source.slice(0, head.index);
  return start + writeOut(source.slice(head.index + head[0].length), []);
}

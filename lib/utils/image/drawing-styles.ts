/** What the styles of an SVG make its elements draw besides themselves. */
import { decodeSigns, EndlessXmlError, type XmlTag } from './xml-tags';

export interface Declaration {
  readonly property: string;
  readonly value: string;
}

export interface StyleRule {
  readonly declarations: readonly Declaration[];
  readonly fits: (name: string, attributes: XmlTag['attributes']) => boolean;
}

/** References, also by variables, and what takes a picture of its own. */
const COSTLY = /url\(|var\(|blur\(|drop-shadow\(/i;

/** Fonts can lie in a sheet, but all else is short. */
const MAX_CSS_LENGTH = 8_388_608;
const MAX_VARIABLES = 10_000;

function assertShort(css: string): void {
  if (css.length > MAX_CSS_LENGTH) throw new EndlessXmlError('The styles are endless');
}

/** Those that draw something more. */
export function readDeclarations(css: string): Declaration[] {
  assertShort(css);
  return unescapeCss(css)
    .split(';')
    .flatMap((declaration) => {
      const colon = declaration.indexOf(':');
      const value = declaration.slice(colon + 1);
      return COSTLY.test(value) || /dasharray/i.test(declaration)
        ? [{ property: declaration.slice(0, colon).trim().toLowerCase(), value }]
        : [];
    });
}

export const findReferences = (value: string): string[] =>
  Array.from(
    unescapeCss(value).matchAll(/url\(\s*["']?\s*(#[^"')]+)/gi),
    ([, address = '']) => readFragment(address) ?? '',
  );

/** The id that an address within the drawing names, as the page engine reads addresses. */
export function readFragment(address: string): string | null {
  const [mark, ...id] = address.replace(/[\t\n\r]/g, '').trim();
  if (mark !== '#') return null;
  try {
    return decodeURIComponent(id.join(''));
  } catch {
    return id.join('');
  }
}

/** All that any variable names: which of them is meant where is left out. */
export function readVariables(text: string): readonly string[] {
  const references: string[] = [];
  if (!text.includes('--')) return references;
  for (const [css] of unescapeCss(decodeSigns(text)).matchAll(/--[\w-]+\s*:[^;}<]*/g)) {
    references.push(...findReferences(css));
    if (references.length > MAX_VARIABLES) throw new EndlessXmlError('There are too many variables');
  }
  return references;
}

const unescapeCss = (css: string): string =>
  css.includes('\\')
    ? css.replace(
        /\\(?:([\da-f]{1,6})\s?|(.))/gi,
        (_, code, sign) => sign ?? String.fromCodePoint(Math.min(0x10ffff, Number.parseInt(code, 16))),
      )
    : css;

const STYLE_SHEET = /<(?:[\w-]+:)?style[\s>]/;

/** Rules that draw something for each element they fit. Where the element stands is left out: that counts too much. */
export function readStyles(text: string): StyleRule[] {
  const rules: StyleRule[] = [];
  for (let start = text.search(STYLE_SHEET); start >= 0; ) {
    const end = text.indexOf('</', start);
    const sheet = text.slice(text.indexOf('>', start) + 1, end < 0 ? undefined : end);
    assertShort(sheet);
    for (const rule of decodeSigns(sheet).split('}')) {
      // Rules can stand in others.
      const [body = '', selectors] = rule.split('{').reverse();
      const declarations = readDeclarations(body);
      if (declarations.length === 0) continue;
      for (const selector of selectors?.split(';').at(-1)?.split(',') ?? ['']) {
        rules.push({ declarations, fits: createTest(selector) });
      }
    }
    const next = end < 0 ? -1 : text.slice(end).search(STYLE_SHEET);
    start = next < 0 ? -1 : end + next;
  }
  return rules;
}

const NAME = '[^\\s.#:[\\]>+~|*()]+';
const TAG = new RegExp(`^(?:[^|]*\\|)?(${NAME})`);
const CLASS = new RegExp(`\\.(${NAME})`, 'g');
const ID = new RegExp(`#(${NAME})`);
/** Steps of an animation, which can be that of any element. */
const STEP = /^\s*(?:from|to|[\d.]+%)\s*$/i;

function createTest(selector: string): StyleRule['fits'] {
  if (STEP.test(selector)) return () => true;
  // Conditions such as ":not(.a)" are left out, too.
  const [last = ''] = unescapeCss(selector)
    .replace(/:[\w-]+\(.*\)/g, '')
    .trim()
    .split(/[\s>+~]+/)
    .slice(-1);
  const tag = TAG.exec(last)?.[1];
  const classes = Array.from(last.matchAll(CLASS), ([, name = '']) => name);
  const id = ID.exec(last)?.[1];
  return (name, attributes) =>
    (!tag || tag === name) &&
    (!id || attributes.get('id') === id) &&
    (classes.length === 0 || classes.every((one) => attributes.get('class')?.split(/\s+/).includes(one)));
}

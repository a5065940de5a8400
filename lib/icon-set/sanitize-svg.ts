// Reduces SVGs written by a model to plain artwork: shapes and colours, without scripts or external resources.
import { escapeMarkup } from '@/lib/utils/escape-markup';
import { type MarkupElement, parseMarkupInFrame } from '@/lib/utils/image/draw-in-frame';
import { ALLOWED_ATTRIBUTES, ALLOWED_ELEMENTS, STYLE_PROPERTIES } from './svg-names';

const MAX_CHARACTERS = 8_388_608;
const MAX_ELEMENTS = 50_000;
const MAX_DEPTH = 128;
const MAX_SIDE = 8192;
const OUTPUT_SIDE = '1024';

/** Returns the cleaned SVG, square and 1024 pixels wide. */
export async function sanitizeIconSvg(svg: string): Promise<string> {
  if (svg.length > MAX_CHARACTERS || /<!(DOCTYPE|ENTITY)/i.test(svg)) throw new Error('Invalid SVG document');
  const root = await parseMarkupInFrame(svg).catch((cause) => {
    throw new Error('Invalid SVG XML', { cause });
  });
  if (!/^(\w+:)?svg$/.test(root.name)) throw new Error('Expected SVG artwork');
  const { attributes, children } = readShape(root, { elements: 0 }, 0);
  return writeShape({
    name: 'svg',
    attributes: new Map([
      ...attributes,
      ['xmlns', 'http://www.w3.org/2000/svg'],
      ['viewBox', readSquareView(attributes)],
      ['width', OUTPUT_SIDE],
      ['height', OUTPUT_SIDE],
    ]),
    children,
  });
}

interface Shape {
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  readonly children: readonly (Shape | string)[];
}

/** Returns the allowed parts of an element and its descendants. */
function readShape({ name, children, ...element }: MarkupElement, count: { elements: number }, depth: number): Shape {
  count.elements++;
  if (count.elements > MAX_ELEMENTS || depth > MAX_DEPTH) throw new Error('SVG artwork is too complex');
  const kept = children.flatMap((child) => {
    if (typeof child === 'string') return name === 'title' || name === 'desc' ? child : [];
    return ALLOWED_ELEMENTS.has(child.name) ? readShape(child, count, depth + 1) : [];
  });
  return { name, attributes: readAttributes(element.attributes), children: kept };
}

function readAttributes(given: MarkupElement['attributes']): Map<string, string> {
  const attributes = new Map(given);
  for (const declaration of attributes.get('style')?.split(';') ?? []) {
    const [, property = '', value = ''] = /^\s*([\w-]+)\s*:(.*)$/s.exec(declaration) ?? [];
    if (STYLE_PROPERTIES.has(property)) attributes.set(property, value.trim());
  }
  for (const [name, value] of attributes) if (!isHarmless(name, value)) attributes.delete(name);
  return attributes;
}

const FRAGMENT = /^#[\w.-]+$/;
const LOCAL_REFERENCE = /^url\(\s*#[\w.-]+\s*\)$/;

function isHarmless(name: string, value: string): boolean {
  if (!ALLOWED_ATTRIBUTES.has(name) || /[<>\\]/.test(value)) return false;
  if (name.endsWith('href')) return FRAGMENT.test(value);
  // Masks can load external images even without `url()`, so they may only contain a local reference.
  return (name !== 'mask' && !/url\s*\(/i.test(value)) || LOCAL_REFERENCE.test(value);
}

function readSquareView(attributes: ReadonlyMap<string, string>): string {
  const view = attributes.get('viewBox') ?? readSizeAsView(attributes);
  const numbers = view.trim().split(/[\s,]+/);
  const [, , width = 0, height = 0] = numbers.map(Number);
  const isView = numbers.length === 4 && numbers.every((number) => number && Number.isFinite(Number(number)));
  if (!isView || width <= 0 || height <= 0 || Math.abs(width / height - 1) > 0.05) {
    throw new Error('SVG icon must be square');
  }
  return view;
}

function readSizeAsView(attributes: ReadonlyMap<string, string>): string {
  const sides = ['width', 'height'].map((side) => Number.parseFloat(attributes.get(side) ?? OUTPUT_SIDE));
  if (!sides.every((side) => side > 0 && side <= MAX_SIDE)) throw new Error('Invalid SVG dimensions');
  return `0 0 ${sides.join(' ')}`;
}

function writeShape({ name, attributes, children }: Shape): string {
  const head = [name, ...Array.from(attributes, ([key, value]) => `${key}="${escapeMarkup(value)}"`)].join(' ');
  const content = children.map((child) => (typeof child === 'string' ? escapeMarkup(child) : writeShape(child)));
  return content.length > 0 ? `<${head}>${content.join('')}</${name}>` : `<${head}/>`;
}

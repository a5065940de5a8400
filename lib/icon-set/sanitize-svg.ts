// Makes a plain drawing out of the SVG that a model wrote: shapes and colours, nothing that runs, loads or hangs.
import { escapeMarkup } from '@/lib/utils/escape-markup';
import { ALLOWED_ATTRIBUTES, ALLOWED_ELEMENTS, STYLE_PROPERTIES } from './svg-names';

const MAX_CHARACTERS = 8_388_608;
const MAX_ELEMENTS = 50_000;
const MAX_DEPTH = 128;
const MAX_SIDE = 8192;
const OUTPUT_SIDE = '1024';

/** The cleaned drawing, square and 1024 pixels wide. */
export function sanitizeIconSvg(svg: string): string {
  if (svg.length > MAX_CHARACTERS || /<!(DOCTYPE|ENTITY)/i.test(svg)) throw new Error('Invalid SVG document');
  const { documentElement } = new DOMParser().parseFromString(svg, 'image/svg+xml');
  if (documentElement.querySelector('parsererror') || documentElement.localName === 'parsererror') {
    throw new Error('Invalid SVG XML');
  }
  if (documentElement.localName !== 'svg') throw new Error('Expected SVG artwork');
  const { attributes, children } = readShape(documentElement, { elements: 0 }, 0);
  const root: Shape = {
    name: 'svg',
    attributes: new Map([
      ...attributes,
      ['xmlns', 'http://www.w3.org/2000/svg'],
      ['viewBox', readSquareView(attributes)],
      ['width', OUTPUT_SIDE],
      ['height', OUTPUT_SIDE],
    ]),
    children,
  };
  refuseEndlessDrawing(root);
  return writeShape(root);
}

interface Shape {
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  readonly children: readonly (Shape | string)[];
}

/** What is allowed of an element and all below it. */
function readShape(element: Element, count: { elements: number }, depth: number): Shape {
  count.elements++;
  if (count.elements > MAX_ELEMENTS || depth > MAX_DEPTH) throw new Error('SVG artwork is too complex');
  const name = element.nodeName;
  const children: (Shape | string)[] = [];
  for (const child of element.childNodes) {
    if (child instanceof Element) {
      if (ALLOWED_ELEMENTS.has(child.nodeName)) children.push(readShape(child, count, depth + 1));
    } else if (child.nodeType === Node.TEXT_NODE && (name === 'title' || name === 'desc')) {
      children.push(child.nodeValue ?? '');
    }
  }
  return { name, attributes: readAttributes(element), children };
}

function readAttributes(element: Element): Map<string, string> {
  const attributes = new Map(Array.from(element.attributes, ({ name, value }) => [name, value]));
  for (const declaration of attributes.get('style')?.split(';') ?? []) {
    const [, property = '', value = ''] = /^\s*([\w-]+)\s*:(.*)$/s.exec(declaration) ?? [];
    if (STYLE_PROPERTIES.has(property)) attributes.set(property, value.trim());
  }
  for (const [name, value] of attributes) if (!isHarmless(name, value)) attributes.delete(name);
  return attributes;
}

const LOCAL_ADDRESS = /^#([\w.-]+)$/;
const LOCAL_REFERENCE = /^url\(\s*#([\w.-]+)\s*\)$/;

function isHarmless(name: string, value: string): boolean {
  if (!ALLOWED_ATTRIBUTES.has(name) || /[<>\\]/.test(value)) return false;
  if (name.endsWith('href')) return LOCAL_ADDRESS.test(value);
  // Masks take other images as well, and not only by `url()`.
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

interface Extent {
  readonly elements: number;
  readonly levels: number;
}

/**
 * Shapes can be drawn again by reference, what draws them too, and so on: a few lines could keep the page busy for
 * hours. So each repetition counts as if it were written out.
 */
function refuseEndlessDrawing(root: Shape): void {
  const targets = new Map<string, Shape>();
  collectTargets(root, targets);
  const known = new Map<Shape, Extent>();
  const measure = (shape: Shape, depth: number): Extent => {
    const measured = known.get(shape);
    if (measured) return measured;
    let elements = 1;
    let levels = 0;
    // What draws itself ends here, too.
    for (const part of depth > MAX_DEPTH ? [] : [...shape.children, ...findRepeated(shape, targets)]) {
      if (typeof part === 'string') continue;
      const extent = measure(part, depth + 1);
      elements += extent.elements;
      levels = Math.max(levels, extent.levels + 1);
    }
    if (elements > MAX_ELEMENTS || Math.max(levels, depth) > MAX_DEPTH) throw new Error('SVG artwork is too complex');
    known.set(shape, { elements, levels });
    return { elements, levels };
  };
  measure(root, 0);
}

/** Of several with one id, the first counts. */
function collectTargets(shape: Shape, targets: Map<string, Shape>): void {
  const id = shape.attributes.get('id');
  if (id && !targets.has(id)) targets.set(id, shape);
  for (const child of shape.children) if (typeof child !== 'string') collectTargets(child, targets);
}

/** Gradients are left out: however many shapes have one, it is cheap. */
function findRepeated({ attributes }: Shape, targets: ReadonlyMap<string, Shape>): Shape[] {
  return [...attributes.values()].flatMap((value) => {
    const [, id = ''] = LOCAL_ADDRESS.exec(value) ?? LOCAL_REFERENCE.exec(value) ?? [];
    const target = targets.get(id);
    return target && !target.name.endsWith('Gradient') ? [target] : [];
  });
}

function writeShape({ name, attributes, children }: Shape): string {
  const head = [name, ...Array.from(attributes, ([key, value]) => `${key}="${escapeMarkup(value)}"`)].join(' ');
  const content = children.map((child) => (typeof child === 'string' ? escapeMarkup(child) : writeShape(child)));
  return content.length > 0 ? `<${head}>${content.join('')}</${name}>` : `<${head}/>`;
}

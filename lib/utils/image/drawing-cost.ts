/**
 * How much there is to draw in an SVG. Shapes can be drawn again by reference, what draws them too, and so on: a few
 * lines could keep a page busy for hours. So each repetition counts as if it were written out.
 */
import { decodeDataUrl } from './decode-data-url';
import {
  type Declaration,
  findReferences,
  readDeclarations,
  readFragment,
  readStyles,
  readVariables,
  type StyleRule,
} from './drawing-styles';
import { decodeXml } from './image-format';
import { EndlessXmlError, readTags, writeOutEntities, XmlError, type XmlTag } from './xml-tags';

const MAX_COST = 500_000;
const MAX_DEPTH = 1000;
const MAX_LENGTH = 67_108_864;
/** For texts that are made to keep whoever measures them busy. */
const MAX_STEPS = 20_000_000;
/** To blur or to cut out takes a picture of its own. */
const FILTER_STEP_COST = 200;
const MASK_COST = 50;
/** Parts of a page within the drawing are laid out anew with each of their neighbours. */
const PAGE_PART_COST = 100;
/** Long lines and texts are as much work as many shapes. */
const SIGNS_PER_SHAPE = 100;
const LETTERS_PER_SHAPE = 4;
const DASHES_PER_SHAPE = 200;
const SVG_NAMESPACE = 'http://www.w3.org/2000/svg';

/**
 * Infinite for one that never ends. `measurePicture` tells the same of a picture within the drawing. Fails for what is no
 * drawing, or ends too early.
 */
export function measureDrawing(bytes: Uint8Array, measurePicture: (picture: Uint8Array) => number): number {
  try {
    const text = decodeXml(bytes, true);
    if (isTooLong(text)) return Number.POSITIVE_INFINITY;
    return new Drawing(writeOutEntities(text), measurePicture).measure();
  } catch (error) {
    if (error instanceof EndlessXmlError) return Number.POSITIVE_INFINITY;
    throw error;
  }
}

/** To take it apart would need more memory than there is. Pictures within it don't count: they are read as a whole. */
function isTooLong(text: string): boolean {
  let length = text.length;
  for (let at = text.indexOf('data:'); at >= 0 && length > MAX_LENGTH; ) {
    const end = text.indexOf('"', at);
    length -= (end < 0 ? text.length : end) - at;
    at = end < 0 ? -1 : text.indexOf('data:', end);
  }
  let references = 0;
  for (let at = text.indexOf('&'); at >= 0 && references <= MAX_COST; at = text.indexOf('&', at + 1)) references++;
  return length > MAX_LENGTH || references > MAX_COST;
}

/** An element with all that is in it: the elements from its own number up to `end`. */
interface Part {
  readonly name: string;
  readonly start: number;
  readonly depth: number;
  end: number;
  height: number;
}

interface Repetition {
  /** The element that draws something more. */
  readonly by: number;
  readonly depth: number;
  /** The id of what is drawn again, or how much there is to do besides. */
  readonly what: string | number;
  /** How often. */
  times: number;
}

interface OpenElement {
  readonly part: Part;
  readonly inherited: readonly Repetition[];
  readonly outerPrefixes: ReadonlySet<string>;
}

interface Extent {
  readonly cost: number;
  readonly height: number;
}

class Drawing {
  readonly #targets = new Map<string, Part>();
  /** In the order of their elements. */
  readonly #repetitions: Repetition[] = [];
  readonly #known = new Map<Part, Extent | 'measuring'>();
  readonly #styles: readonly StyleRule[];
  readonly #variables: readonly string[];
  readonly #measurePicture: (picture: Uint8Array) => number;
  readonly #root: Part;
  /** Its longer one, as its lines are measured. */
  #side = 0;
  /** Those that the open elements explain. */
  #prefixes: ReadonlySet<string> = new Set(['xml', 'xmlns']);
  #count = 0;
  #steps = 0;

  constructor(text: string, measurePicture: (picture: Uint8Array) => number) {
    this.#styles = readStyles(text);
    this.#variables = readVariables(text);
    this.#measurePicture = measurePicture;
    const open: OpenElement[] = [];
    let root: Part | undefined;
    let pages = 0;
    readTags(text, {
      open: (tag) => {
        const part = { name: tag.name, start: this.#count++, depth: open.length, end: 0, height: 0 };
        if (!root) {
          assertSvg(tag);
          this.#side = readSide(tag);
        }
        root ??= part;
        const id = tag.attributes.get('id');
        // Of several with one id, the first counts.
        if (id && !this.#targets.has(id)) this.#targets.set(id, part);
        const outerPrefixes = this.#prefixes;
        const explained = Array.from(tag.attributes.keys()).filter((key) => key.startsWith('xmlns:'));
        if (explained.length > 0) {
          this.#prefixes = new Set([...outerPrefixes, ...explained.map((key) => key.slice('xmlns:'.length))]);
        }
        open.push({ part, inherited: this.#readRepetitions(tag, part), outerPrefixes });
        if (pages > 0) this.#addCost(PAGE_PART_COST);
        if (PAGE.test(tag.name)) pages++;
      },
      write: (length) => {
        if (pages > 0 || TEXT.test(open.at(-1)?.part.name ?? '')) this.#addCost(length / LETTERS_PER_SHAPE);
      },
      close: () => {
        const closed = open.pop();
        if (!closed) return;
        const { part, inherited, outerPrefixes } = closed;
        this.#prefixes = outerPrefixes;
        part.end = this.#count;
        if (PAGE.test(part.name)) pages--;
        const parent = open.at(-1)?.part;
        if (parent) parent.height = Math.max(parent.height, part.height + 1);
        // A group hands patterns and markers on to all shapes in it.
        for (const repetition of inherited) repetition.times *= part.end - part.start;
      },
    });
    if (!root) throw new XmlError('The drawing is empty');
    this.#root = root;
  }

  measure(): number {
    const { cost, height } = this.#measure(this.#root);
    return cost > MAX_COST || height > MAX_DEPTH ? Number.POSITIVE_INFINITY : cost;
  }

  /** Within the element that was opened last. */
  #addCost(cost: number): void {
    this.#repetitions.push({ by: this.#count - 1, depth: 0, what: cost, times: 1 });
  }

  #readRepetitions({ name, attributes }: XmlTag, { start, depth }: Part): readonly Repetition[] {
    const inherited: Repetition[] = [];
    const repeat = (what: string, times = 1) => {
      const repetition = { by: start, depth, what, times };
      this.#repetitions.push(repetition);
      return repetition;
    };
    const localName = this.#readName(name);
    if (localName.startsWith('fe')) this.#addCost(FILTER_STEP_COST);
    const line = attributes.get('d') ?? attributes.get('points') ?? '';
    if (line.length > SIGNS_PER_SHAPE) this.#addCost(line.length / SIGNS_PER_SHAPE);
    const declare = ({ property, value }: Declaration) => {
      const vertices = property.startsWith('marker') ? countVertices(line) : 1;
      this.#addCost(FILTER_STEP_COST * countFilterSteps(value));
      if (property === 'stroke-dasharray') {
        const dashes = { by: start, depth, what: this.#side / readPeriod(value) / DASHES_PER_SHAPE, times: 1 };
        this.#repetitions.push(dashes);
        inherited.push(dashes);
      }
      for (const id of [...findReferences(value), ...(/var\(/i.test(value) ? this.#variables : [])]) {
        const repetition = repeat(id, vertices);
        if (property === 'mask') this.#addCost(MASK_COST);
        if (!ONLY_OWN.has(property)) inherited.push(repetition);
      }
    };
    for (const [key, value] of attributes) {
      if (this.#readName(key) === 'href') {
        const id = readFragment(value);
        if (id !== null && REPEATING.has(localName)) repeat(id);
        else if (/^\s*data:/i.test(value)) this.#addCost(this.#measurePicture(readDataUrl(value)));
      } else if (key !== 'd') {
        readDeclarations(key === 'style' ? value : `${key}:${value}`).forEach(declare);
      }
    }
    for (const { fits, declarations } of this.#styles) {
      if (++this.#steps > MAX_STEPS) throw new EndlessXmlError('There are too many rules');
      if (fits(localName, attributes)) declarations.forEach(declare);
    }
    return inherited;
  }

  /** Without its prefix. The page engine draws nothing of a text with a prefix that nobody has explained. */
  #readName(name: string): string {
    const [prefix = '', localName] = name.split(':');
    if (localName === undefined) return name;
    if (!this.#prefixes.has(prefix)) throw new XmlError('Unknown prefix');
    return localName;
  }

  #measure(part: Part, level = 0): Extent {
    const known = this.#known.get(part);
    if (known === 'measuring' || level > MAX_DEPTH) return ENDLESS; // it draws itself, or as good as
    if (known) return known;
    this.#known.set(part, 'measuring');
    let cost = part.end - part.start;
    let { height } = part;
    for (let index = this.#findFirst(part.start); index < this.#repetitions.length; index++) {
      const { by, depth, what, times } = this.#repetitions[index] ?? NOTHING;
      if (by >= part.end || cost > MAX_COST || height > MAX_DEPTH) break;
      if (++this.#steps > MAX_STEPS) return ENDLESS;
      if (typeof what === 'number') {
        cost += what * times;
        continue;
      }
      const target = this.#targets.get(what);
      // However many shapes have a gradient, it is cheap.
      if (!target || target.name.endsWith('Gradient')) continue;
      const drawn = this.#measure(target, level + 1);
      cost += drawn.cost * times;
      height = Math.max(height, depth - part.depth + 1 + drawn.height);
    }
    const extent = { cost, height };
    this.#known.set(part, extent);
    return extent;
  }

  /** The first repetition by this element or a later one. */
  #findFirst(start: number): number {
    let low = 0;
    let high = this.#repetitions.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.#repetitions[middle]?.by ?? 0) < start) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}

const ENDLESS: Extent = { cost: Number.POSITIVE_INFINITY, height: 0 };
const NOTHING: Repetition = { by: Number.POSITIVE_INFINITY, depth: 0, what: 0, times: 0 };

/** Links and animations name other elements, too, and draw nothing. */
const REPEATING: ReadonlySet<string> = new Set(['use', 'pattern', 'feImage', 'filter', 'textPath']);
const PAGE = /(?:^|:)foreignObject$/;
const TEXT = /(?:^|:)(?:text|tspan|textPath|a)$/;
const countFilterSteps = (value: string): number => value.match(/(?:blur|drop-shadow)\(/gi)?.length ?? 0;
/** What is in a group doesn't take these over from it. */
const ONLY_OWN: ReadonlySet<string> = new Set(['mask', 'clip-path', 'filter']);

function assertSvg({ name, attributes }: XmlTag): void {
  const [prefix, localName] = name.includes(':') ? name.split(':') : ['', name];
  const namespace = attributes.get(prefix ? `xmlns:${prefix}` : 'xmlns');
  if (localName !== 'svg' || namespace !== SVG_NAMESPACE) throw new XmlError('Not an SVG');
}

const readNumbers = (text: string): number[] => (text.match(/\d*\.?\d+(?:e[+-]?\d+)?/gi) ?? []).map(Number);

function readSide({ attributes }: XmlTag): number {
  const [, , ...sides] = readNumbers(attributes.get('viewBox') ?? '');
  return Math.max(
    300,
    ...(sides.length > 0 ? sides : readNumbers(`${attributes.get('width')} ${attributes.get('height')}`)),
  );
}

/** From one dash to the next but one. Without any length, the line is whole. */
const readPeriod = (value: string): number =>
  readNumbers(value).reduce((sum, length) => sum + length, 0) || Number.POSITIVE_INFINITY;

/** A marker stands at each corner of a line. */
function countVertices(line: string): number {
  let numbers = 0;
  for (const _ of line.matchAll(/-?(?:\d+\.?\d*|\.\d+)/g)) numbers++;
  return Math.max(1, numbers / 2);
}

function readDataUrl(url: string): Uint8Array {
  try {
    const text = url.slice(url.indexOf(',') + 1);
    if (/^data:[^,]*;base64,/.test(url)) return decodeDataUrl(url.replace(/\s+/g, ''));
    return new TextEncoder().encode(decodeURIComponent(text));
  } catch {
    return new Uint8Array(); // nothing that could be drawn
  }
}

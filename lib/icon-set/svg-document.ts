// Changes SVGs as text, so that pages needn't parse them. This only works for SVGs that the application has written,
// with each value quoted and escaped. Icons from outside are rewritten in this form first.

interface SvgParts {
  /** The attributes of the root element, with escaped values. */
  readonly attributes: ReadonlyMap<string, string>;
  readonly content: string;
}

const ATTRIBUTE = / ([\w:-]+)="([^"]*)"/g;

export function splitSvg(svg: string): SvgParts {
  const start = svg.indexOf('<svg');
  const end = svg.indexOf('>', start);
  const attributes = Array.from(
    svg.slice(start, end).matchAll(ATTRIBUTE),
    ([, name = '', value = '']) => [name, value] as const,
  );
  return { attributes: new Map(attributes), content: svg.slice(end + 1, svg.lastIndexOf('</svg>')) };
}

export const writeTag = (name: string, attributes: Iterable<readonly [name: string, value: string]>): string =>
  `<${[name, ...Array.from(attributes, ([key, value]) => `${key}="${value}"`)].join(' ')}>`;

export function changeSvgRoot(svg: string, changes: Readonly<Record<string, string>>): string {
  const { attributes, content } = splitSvg(svg);
  return `${writeTag('svg', new Map([...attributes, ...Object.entries(changes)]))}${content}</svg>`;
}

/** Sets the size at which the SVG is displayed by default. */
export const resizeSvg = (svg: string, side: number): string =>
  changeSvgRoot(svg, { width: String(side), height: String(side) });

/** Prefixes all ids because SVGs in one document would otherwise use each other's gradients. */
export function renameSvgIds(svg: string, prefix: string): string {
  const ids = new Set(Array.from(svg.matchAll(/ id="([^"]*)"/g), ([, id]) => id));
  const rename = (id: string) => (ids.has(id) ? prefix + id : id);
  return svg.replace(ATTRIBUTE, (attribute, name: string, value: string) => {
    if (name === 'id') return ` id="${rename(value)}"`;
    if (name.endsWith('href') && value.startsWith('#')) return ` ${name}="#${rename(value.slice(1))}"`;
    return attribute.replace(/url\(\s*#([\w.-]+)\s*\)/g, (_, id: string) => `url(#${rename(id)})`);
  });
}

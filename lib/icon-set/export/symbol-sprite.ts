import { makeRoomOften } from '@/lib/utils/make-room';
import type { IconSetCrop } from '../crops';
import { readSvg, writeSvg } from '../svg-document';

const SVG = 'http://www.w3.org/2000/svg';
const XLINK = 'http://www.w3.org/1999/xlink';
const OWN_ATTRIBUTES = ['id', 'viewBox', 'width', 'height', 'xmlns', 'xmlns:xlink'];

/** All icons as symbols of one SVG, to be used by their file names. Those of one colour take that of the text. */
export async function buildIconSetSymbolSprite(
  crops: readonly IconSetCrop[],
  monochrome: boolean,
  signal?: AbortSignal,
): Promise<string> {
  const makeRoom = makeRoomOften();
  const owner = readSvg(`<svg xmlns="${SVG}"/>`).ownerDocument;
  const symbols: string[] = [];
  for (const { svg = '', fileName, size, nativeSvg } of crops) {
    const icon = readSvg(svg);
    renameIds(icon, `${fileName}-`);
    if (monochrome && !nativeSvg) {
      for (const path of icon.querySelectorAll('path')) path.setAttribute('fill', 'currentColor');
    }
    const symbol = owner.createElementNS(SVG, 'symbol');
    symbol.setAttribute('id', fileName);
    symbol.setAttribute('viewBox', icon.getAttribute('viewBox') ?? `0 0 ${size} ${size}`);
    for (const { namespaceURI, name, value } of icon.attributes) {
      if (!OWN_ATTRIBUTES.includes(name)) symbol.setAttributeNS(namespaceURI, name, value);
    }
    symbol.append(...icon.childNodes);
    symbols.push(writeSvg(symbol).replace(` xmlns="${SVG}"`, ''));
    await makeRoom();
    signal?.throwIfAborted();
  }
  return `<svg xmlns="${SVG}" xmlns:xlink="${XLINK}">\n${symbols.join('\n')}\n</svg>`;
}

/** Icons of one document would take each other's gradients. */
function renameIds(root: Element, prefix: string): void {
  const elements = [root, ...root.querySelectorAll('*')];
  const ids = new Set(elements.map(({ id }) => id).filter(Boolean));
  const rename = (id: string) => (ids.has(id) ? prefix + id : id);
  for (const attribute of elements.flatMap((element) => [...element.attributes])) {
    const { name, value } = attribute;
    if (name === 'id') attribute.value = rename(value);
    else if (name.endsWith('href') && value.startsWith('#')) attribute.value = `#${rename(value.slice(1))}`;
    else if (value.includes('url(')) {
      attribute.value = value.replace(/url\(\s*#([\w.-]+)\s*\)/g, (_, id) => `url(#${rename(id)})`);
    }
  }
}

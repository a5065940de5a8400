// Writes the boxes of a scene that show no pictures as an SVG document that the page engine can draw. Every text that
// comes from outside is escaped.
import type { IconScene, SceneClipPath, SceneElement } from './types';

const SVG = 'http://www.w3.org/2000/svg';
const XHTML = 'http://www.w3.org/1999/xhtml';

export function writeSceneMarkup({ clipPaths, elements }: IconScene, size: number): string {
  const box = `position:relative;width:${size}px;height:${size}px;overflow:hidden`;
  return [
    `<svg xmlns="${SVG}" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}">`,
    `<defs>${clipPaths.map(writeClipPath).join('')}</defs>`,
    `<foreignObject x="0" y="0" width="${size}" height="${size}">`,
    `<div xmlns="${XHTML}" style="${box}">${elements.map(writeElement).join('')}</div>`,
    '</foreignObject></svg>',
  ].join('');
}

function writeClipPath({ id, path, transform }: SceneClipPath): string {
  const turned = transform ? ` transform="${escapeXml(transform)}"` : '';
  const outline = `<path d="${escapeXml(path)}"${turned}/>`;
  return `<clipPath id="${escapeXml(id)}" clipPathUnits="objectBoundingBox">${outline}</clipPath>`;
}

function writeElement({ style, children }: SceneElement): string {
  const properties = Object.entries(style)
    .map(([name, value]) => `${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}:${value}`)
    .join(';');
  return `<div style="${escapeXml(properties)}">${children.map(writeElement).join('')}</div>`;
}

/** Everything but plain ASCII goes out as a number, so that the document needs no encoding. */
function escapeXml(text: string): string {
  return text.replace(/[&<>"]|[^ -~]/gu, (character) => `&#${character.codePointAt(0)};`);
}

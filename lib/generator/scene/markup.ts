// Writes a scene as one SVG document that the page engine can draw. Every text that comes from outside is escaped.
import type { IconScene, SceneClipPath, SceneElement, SceneImages } from './types';

const SVG = 'http://www.w3.org/2000/svg';
const XHTML = 'http://www.w3.org/1999/xhtml';

export function writeSceneMarkup(scene: IconScene, size: number, images: Partial<SceneImages>): string {
  const box = `position:relative;width:${size}px;height:${size}px;overflow:hidden`;
  return [
    `<svg xmlns="${SVG}" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}">`,
    `<defs>${scene.clipPaths.map(writeClipPath).join('')}</defs>`,
    `<foreignObject x="0" y="0" width="${size}" height="${size}"><div xmlns="${XHTML}">`,
    `<style>${escapeXml(writeImageRules(images))}</style>`,
    `<div style="${box}">${scene.elements.map((element) => writeElement(element, images)).join('')}</div>`,
    '</div></foreignObject></svg>',
  ].join('');
}

function writeClipPath({ id, path, transform }: SceneClipPath): string {
  const turned = transform ? ` transform="${escapeXml(transform)}"` : '';
  const outline = `<path d="${escapeXml(path)}"${turned}/>`;
  return `<clipPath id="${escapeXml(id)}" clipPathUnits="objectBoundingBox">${outline}</clipPath>`;
}

/** One rule for each use of an image: its text is long, and several elements may show it. */
function writeImageRules(images: Partial<SceneImages>): string {
  return Object.entries(images)
    .map(
      ([name, url]) => `.mask-${name}{mask:${writeFittedImage(url)}}.fill-${name}{background:${writeFittedImage(url)}}`,
    )
    .join('');
}

/** The CSS mask or background that shows a picture whole, in the middle of its element. */
export function writeFittedImage(url: string): string {
  return `url("${escapeCssString(url)}") center / contain no-repeat`;
}

function writeElement(element: SceneElement, images: Partial<SceneImages>): string {
  const style = escapeXml(writeStyle(element.style));
  if (element.kind === 'image') return `<img src="${escapeXml(images.source ?? '')}" style="${style}" alt=""/>`;
  const classes = [element.mask && `mask-${element.mask}`, element.fill && `fill-${element.fill}`].filter(Boolean);
  const named = classes.length > 0 ? ` class="${classes.join(' ')}"` : '';
  return `<div${named} style="${style}">${element.children.map((child) => writeElement(child, images)).join('')}</div>`;
}

function writeStyle(style: SceneElement['style']): string {
  return Object.entries(style)
    .map(([name, value]) => `${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}:${value}`)
    .join(';');
}

/** Everything but plain ASCII goes out as a number, so that the document needs no encoding. */
function escapeXml(text: string): string {
  return text.replace(/[&<>"]|[^ -~]/gu, (character) => `&#${character.codePointAt(0)};`);
}

function escapeCssString(text: string): string {
  return text.replace(/["\\\n\r\f]/g, (character) => `\\${character.charCodeAt(0).toString(16)} `);
}

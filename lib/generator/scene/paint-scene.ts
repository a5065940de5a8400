// Paints the boxes of a scene that show pictures. In markup, a picture would have to be written out, read and decoded
// anew for each drawing, which takes longer than all the rest.
import { getIconAdjustmentsFilter } from '../icon-adjustments';
import { drawFitted, type Picture } from './fitted-picture';
import type { SceneClipPath, SceneElement, SceneImageName } from './types';

type Context = OffscreenCanvasRenderingContext2D;

export interface PaintedScene {
  /** Of the canvas, in pixels. */
  readonly size: number;
  readonly clipPaths: readonly SceneClipPath[];
  readonly pictures: Readonly<Partial<Record<SceneImageName, Picture>>>;
  /** What the CSS backgrounds of the boxes look like, by their texts. */
  readonly backgrounds: ReadonlyMap<string, CanvasImageSource>;
}

/** Whether a box can do without pictures, and so be drawn from markup. */
export function isPlain({ kind, mask, fill, children }: SceneElement): boolean {
  return kind === 'box' && !mask && !fill && children.every(isPlain);
}

/** The CSS backgrounds of these elements and all below them. */
export function listBackgrounds(elements: readonly SceneElement[]): string[] {
  return elements.flatMap(({ style, children }) => [
    ...(typeof style.background === 'string' ? [style.background] : []),
    ...listBackgrounds(children),
  ]);
}

export function paintElement(context: Context, element: SceneElement, scene: PaintedScene): void {
  const { style, kind } = element;
  context.save();
  if (style.transform) transformAboutCentre(context, style.transform, scene.size);
  if (style.clipPath) context.clip(findOutline(String(style.clipPath), scene));
  if (kind === 'image') {
    setEffects(context, element);
    paintPicture(context, 'source', scene);
  } else if (hasEffects(element)) {
    paintGroup(context, element, scene);
  } else {
    paintContents(context, element, scene);
  }
  context.restore();
}

function paintContents(context: Context, { style, fill, children }: SceneElement, scene: PaintedScene): void {
  if (fill) paintPicture(context, fill, scene);
  const background = scene.backgrounds.get(String(style.background));
  if (background) context.drawImage(background, 0, 0, scene.size, scene.size);
  for (const child of children) paintElement(context, child, scene);
}

function paintPicture(context: Context, name: SceneImageName, { pictures, size }: PaintedScene): void {
  const picture = pictures[name];
  if (picture) drawFitted(context, picture, size);
}

function hasEffects({ style, mask, children }: SceneElement): boolean {
  const { opacity = 1, filter, mixBlendMode = 'normal' } = style;
  const holdsBlending = children.some((child) => (child.style.mixBlendMode ?? 'normal') !== 'normal');
  return Boolean(mask || filter) || opacity !== 1 || mixBlendMode !== 'normal' || holdsBlending;
}

/** Paints the contents on a canvas of their own, so that the effects apply to them as a whole. */
function paintGroup(context: Context, element: SceneElement, scene: PaintedScene): void {
  const bleed = measureBleed(String(element.style.filter));
  const group = new OffscreenCanvas(scene.size + 2 * bleed, scene.size + 2 * bleed).getContext('2d');
  if (!group) throw new Error('Failed to get 2D context');
  group.translate(bleed, bleed);
  paintContents(group, element, scene);
  if (element.mask) {
    group.globalCompositeOperation = 'destination-in';
    paintPicture(group, element.mask, scene);
  }
  setEffects(context, element);
  context.drawImage(group.canvas, -bleed, -bleed);
}

/** From how far outside the canvas a shadow may fall into it. */
function measureBleed(filter: string): number {
  const [, x, y, blur] = /drop-shadow\((\S+)px (\S+)px (\S+)px/.exec(filter)?.map(Number) ?? [];
  return Math.ceil(Math.max(Math.abs(x ?? 0), Math.abs(y ?? 0)) + 3 * (blur ?? 0));
}

const NO_ADJUSTMENT = getIconAdjustmentsFilter();

function setEffects(context: Context, { style }: SceneElement): void {
  const { opacity = 1, filter, mixBlendMode = 'normal' } = style;
  context.globalAlpha = Number(opacity);
  if (filter && filter !== NO_ADJUSTMENT) context.filter = filter;
  if (mixBlendMode === 'screen' || mixBlendMode === 'multiply') context.globalCompositeOperation = mixBlendMode;
}

function transformAboutCentre(context: Context, transform: string, size: number): void {
  const inPixels = transform.replace(/([-\d.e]+)%/g, (_, percent) => `${(percent * size) / 100}px`);
  const { a, b, c, d, e, f } = new DOMMatrix(inPixels);
  context.translate(size / 2, size / 2);
  context.transform(a, b, c, d, e, f);
  context.translate(-size / 2, -size / 2);
}

function findOutline(reference: string, { clipPaths, size }: PaintedScene): Path2D {
  const clip = clipPaths.find(({ id }) => reference === `url(#${id})`);
  const outline = new Path2D();
  // SVG parts the numbers of a matrix by blanks, CSS by commas.
  const inUnitSquare = new DOMMatrix(clip?.transform?.replaceAll(' ', ','));
  if (clip) outline.addPath(new Path2D(clip.path), new DOMMatrix().scale(size).multiply(inUnitSquare));
  return outline;
}

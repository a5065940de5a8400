// Paints the boxes of a scene on a canvas in a worker. Page elements would take longer and block the page.
import { getIconAdjustmentsFilter } from '../icon-adjustments';
import { getShapePath } from '../shapes';
import { type DrawableImage, drawFitted } from './fitted-image';
import { applyTransform, readTransform } from './icon-transform';
import { paintBackground } from './paint-background';
import type { SceneClipPath, SceneElement, SceneImageName } from './types';

type Context = OffscreenCanvasRenderingContext2D;

export interface PaintedScene {
  /** The side of the square that contains the boxes, in pixels. */
  readonly size: number;
  readonly clipPaths: readonly SceneClipPath[];
  readonly images: Readonly<Partial<Record<SceneImageName, DrawableImage>>>;
}

export function paintElement(context: Context, element: SceneElement, box: PaintedScene): void {
  const { style, kind, flat } = element;
  const inset = (Number.parseFloat(String(style.inset ?? 0)) / 100) * box.size;
  const scene = { ...box, size: box.size - 2 * inset };
  if (scene.size <= 0) return;
  context.save();
  context.translate(inset, inset);
  if (style.transform) transformAboutCentre(context, style.transform, scene.size);
  // Applied as a mask because canvases in workers clip without anti-aliasing.
  const outline = findOutline(String(style.clipPath), scene);
  if (flat && scene.images[flat]) {
    paintImage(context, flat, scene);
  } else if (kind === 'image') {
    setBlending(context, element);
    setFilter(context, element);
    paintImage(context, 'source', scene);
  } else if (hasOnlyBackground(element)) {
    paintBackground(context, String(style.background), scene.size, outline?.path);
  } else {
    const shadow = readShadow(style.filter);
    if (shadow) paintShadow(context, element, scene, shadow);
    if (outline || hasEffects(element)) paintGroup(context, element, scene, outline);
    else paintContents(context, element, scene);
  }
  context.restore();
}

/** Whether the element has nothing but a background to paint. */
function hasOnlyBackground(element: SceneElement): boolean {
  return Boolean(element.style.background) && element.children.length === 0 && !element.fill && !hasEffects(element);
}

function paintContents(context: Context, { style, fill, children }: SceneElement, scene: PaintedScene): void {
  if (fill) paintImage(context, fill, scene);
  if (style.background) paintBackground(context, String(style.background), scene.size);
  for (const child of children) paintElement(context, child, scene);
}

function paintImage(context: Context, name: SceneImageName, { images, size }: PaintedScene): void {
  const image = images[name];
  if (image) drawFitted(context, image, size);
}

function hasEffects({ style, mask, children }: SceneElement): boolean {
  const { opacity = 1, filter, mixBlendMode = 'normal' } = style;
  const holdsBlending = children.some((child) => (child.style.mixBlendMode ?? 'normal') !== 'normal');
  const isFiltered = filter && !readShadow(filter);
  return Boolean(mask || isFiltered) || opacity !== 1 || mixBlendMode !== 'normal' || holdsBlending;
}

/**
 * Paints the contents on a separate canvas, so that effects apply to them as a whole. Its size and transform are those
 * of the target, so that contents that a transform moves into view are also painted.
 */
function paintGroup(context: Context, element: SceneElement, scene: PaintedScene, outline: Outline | undefined): void {
  const contents = createContext(context.canvas.width, context.canvas.height);
  contents.setTransform(context.getTransform());
  const { outlines, clipped } = findClippedContents(element, scene);
  if (outline) outlines.push(outline);
  paintContents(contents, clipped, scene);
  const group = element.mask || outlines.length > 0 ? applyFilter(contents, element) : contents;
  if (element.mask) {
    group.globalCompositeOperation = 'destination-in';
    paintImage(group, element.mask, scene);
  }
  for (const clipOutline of outlines) clearAround(group, clipOutline);
  setBlending(context, element);
  if (group === contents) setFilter(context, element);
  context.resetTransform();
  context.drawImage(group.canvas, 0, 0);
}

/** Clearing the outside takes a tenth of the time of keeping the inside, for which the browser needs more canvases. */
function clearAround(context: Context, { path, crossesItself }: Outline): void {
  const { width, height } = context.canvas;
  if (crossesItself) {
    // The outside of an outline that crosses itself can't be filled.
    context.globalCompositeOperation = 'destination-in';
    context.fillStyle = '#000';
    context.fill(path);
    return;
  }
  const outside = new Path2D();
  outside.rect(0, 0, width, height);
  outside.addPath(path, context.getTransform());
  context.save();
  context.resetTransform();
  context.globalCompositeOperation = 'destination-out';
  context.fillStyle = '#000';
  context.fill(outside, 'evenodd');
  context.restore();
}

/**
 * Each clipping layer wraps the icon in a box. Collects their outlines because all of them can clip the same canvas.
 */
function findClippedContents(element: SceneElement, scene: PaintedScene) {
  const outlines: Outline[] = [];
  let clipped = element;
  for (;;) {
    const [child, ...others] = clipped.children;
    if (!child || others.length > 0 || clipped.fill || clipped.style.background || !isClip(child))
      return { outlines, clipped };
    const outline = findOutline(String(child.style.clipPath), scene);
    if (outline) outlines.push(outline);
    clipped = child;
  }
}

/** Whether a box does nothing but clip its children. */
function isClip(element: SceneElement): boolean {
  const { inset, transform, filter, clipPath } = element.style;
  return Boolean(clipPath) && element.kind === 'box' && inset === '0' && !transform && !filter && !hasEffects(element);
}

/** Applies the filter before the masks, so that the edges of a blurred box are clipped sharply, as in a page. */
function applyFilter(contents: Context, element: SceneElement): Context {
  const filtered = createContext(contents.canvas.width, contents.canvas.height);
  setFilter(filtered, element);
  if (filtered.filter === 'none') return contents;
  filtered.drawImage(contents.canvas, 0, 0);
  filtered.filter = 'none';
  filtered.setTransform(contents.getTransform());
  return filtered;
}

interface SoftShadow {
  readonly x: number;
  readonly y: number;
  readonly blur: number;
  readonly color: string;
}

function readShadow(filter: string | undefined): SoftShadow | null {
  const [, x, y, blur, color] = /^drop-shadow\((\S+)px (\S+)px (\S+)px (.+)\)$/.exec(filter ?? '') ?? [];
  return color ? { x: Number(x), y: Number(y), blur: Math.max(0, Number(blur)), color } : null;
}

/** Shadows with a wider blur are drawn smaller and scaled up because the lower resolution doesn't show. */
const EXACT_BLUR = 12;

/** Replaces the browser's own filter, which is slow for wide blurs, and too sharp beyond some hundred pixels. */
function paintShadow(context: Context, element: SceneElement, scene: PaintedScene, shadow: SoftShadow): void {
  const scale = Math.min(1, EXACT_BLUR / shadow.blur);
  // Contents outside the canvas also cast a shadow into it.
  const room = Math.ceil(3 * shadow.blur);
  const pixels = Math.ceil((scene.size + 2 * room) * scale);
  const shape = createContext(pixels, pixels);
  shape.scale(scale, scale);
  shape.translate(room + shadow.x, room + shadow.y);
  paintContents(shape, element, scene);
  shape.resetTransform();
  shape.globalCompositeOperation = 'source-in';
  shape.fillStyle = shadow.color;
  shape.fillRect(0, 0, pixels, pixels);

  const soft = createContext(pixels, pixels);
  soft.filter = `blur(${shadow.blur * scale}px)`;
  soft.drawImage(shape.canvas, 0, 0);
  context.drawImage(soft.canvas, -room, -room, pixels / scale, pixels / scale);
}

const NO_ADJUSTMENT = getIconAdjustmentsFilter();

function setFilter(context: Context, { style: { filter } }: SceneElement): void {
  if (filter && filter !== NO_ADJUSTMENT && !readShadow(filter)) context.filter = filter;
}

function setBlending(context: Context, { style: { opacity = 1, mixBlendMode } }: SceneElement): void {
  context.globalAlpha = Number(opacity);
  if (mixBlendMode === 'screen' || mixBlendMode === 'multiply') context.globalCompositeOperation = mixBlendMode;
}

function transformAboutCentre(context: Context, transform: string, size: number): void {
  context.translate(size / 2, size / 2);
  applyTransform(context, transform, size);
  context.translate(-size / 2, -size / 2);
}

interface Outline {
  readonly path: Path2D;
  /** Set when the radius of the corners exceeds half the side of the square. */
  readonly crossesItself: boolean;
}

/** Returns undefined when the whole square is visible. */
function findOutline(reference: string, { clipPaths, size }: PaintedScene): Outline | undefined {
  const clip = clipPaths.find(({ id }) => reference === `url(#${id})`);
  if (!clip || (clip.path === getShapePath('square') && !clip.transform)) return undefined;
  const outline = new Path2D();
  const inUnitSquare = readTransform(clip.transform ?? '', size);
  outline.addPath(new Path2D(clip.path), new DOMMatrix().scale(size).multiply(inUnitSquare));
  const [, start, end] = /^M (\S+) 0 L (\S+) 0 Q/.exec(clip.path) ?? [];
  return { path: outline, crossesItself: Number(start) > Number(end) };
}

function createContext(width: number, height: number): Context {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  return context;
}

// Builds the scene of a styled icon for one canvas size.
import type { CSSProperties } from 'react';
import type { LiquidGlassMasks } from '../apple-icon/masks';
import { getLiquidGlassOverlayLayers, type LiquidGlassOverlayLayer } from '../apple-icon/overlay-layers';
import { getIconAdjustmentsFilter, getIconAdjustmentsOpacity } from '../icon-adjustments';
import { type BackgroundLayer, getVisibleBackgroundLayers, type ProcessingOptions } from '../processing-options';
import { getIconClipTransform, getLayerClipTransform, getShapePath } from '../shapes';
import { getLayerBackground, getLayerPlacement, writeOffset } from './layers';
import { getLongShadowCopies, getSoftShadowFilter } from './shadows';
import type { IconScene, SceneClipPath, SceneElement, SceneImageName, SceneImages } from './types';

export interface IconSceneSettings {
  /** Whether the glass images exist; without them glass counts as off. */
  readonly glass?: boolean;
  /** Keeps the clip paths of several scenes in one document apart. */
  readonly idPrefix?: string;
}

/** The icon covers this many stacking indices above the layers, so that a long shadow fits between. */
const ICON_STACKING = 200;

const FULL_SIZE: CSSProperties = { position: 'absolute', inset: '0', transformOrigin: 'center' };
const CENTRED: CSSProperties = { display: 'flex', alignItems: 'center', justifyContent: 'center' };

export function createIconScene(
  options: ProcessingOptions,
  size: number,
  { glass = false, idPrefix = '' }: IconSceneSettings = {},
): IconScene {
  const layers = getVisibleBackgroundLayers(options);
  const clipPaths: SceneClipPath[] = [
    {
      id: `${idPrefix}clip-icon-shape`,
      path: getShapePath(options.iconShape, options.iconBorderRadius),
      transform: getIconClipTransform(options),
    },
    { id: `${idPrefix}clip-shadow-shape`, path: getShapePath(options.iconShape, options.iconBorderRadius) },
    ...layers.flatMap((layer, index) => createLayerClipPaths(layer, index, idPrefix)),
  ];
  // Elements are named by position: ids of layers come from files and tools, and may be equal.
  const clips = layers.flatMap((layer, index) => (layer.clipIcon ? [`${idPrefix}clip-transform-${index}`] : []));
  const clipTo = (id: string): CSSProperties => ({ clipPath: `url(#${id})` });
  const clipToLayers = (inner: SceneElement, zIndex: number): SceneElement => {
    const clipped = clips.reduce((child, id, index) => box(`clip-${index}`, clipTo(id), [child]), inner);
    return { ...clipped, style: { ...clipped.style, zIndex } };
  };

  const background = layers.map((layer, index) => ({
    ...box(`layer-${index}`, {}, []),
    style: {
      ...getLayerPlacement(layer),
      ...clipTo(`${idPrefix}clip-layer-${index}`),
      background: getLayerBackground(layer),
      zIndex: index,
    },
  }));

  const [move] = writeOffset(options.iconOffset);
  const offset = move ? { transform: move } : {};
  const turned = [
    `scale(${options.iconScale / 100})`,
    ...(options.iconRotation ? [`rotate(${options.iconRotation}deg)`] : []),
  ];
  const shadows = getLongShadowCopies(options, size).map(({ x, y, color }, index) => {
    const silhouette = { ...box('silhouette', { backgroundColor: color }), mask: 'source' as const };
    const shape = box('shape', clipTo(`${idPrefix}clip-shadow-shape`), [silhouette]);
    const moved = box('copy', { transform: [`translate(${x}px, ${y}px)`, ...turned].join(' ') }, [shape]);
    return { ...clipToLayers(box('offset', offset, [moved]), layers.length + index), key: `shadow-${index}` };
  });

  const image: SceneElement = {
    key: 'image',
    kind: 'image',
    style: {
      width: '100%',
      height: '100%',
      objectFit: 'contain',
      transform: turned.join(' '),
      transformOrigin: 'center',
      filter: getIconAdjustmentsFilter(options.iconAdjustments),
      // Keeps edges smooth; `crisp-edges` draws them as stairs.
      imageRendering: '-webkit-optimize-contrast',
    },
    children: [],
  };
  const overlays = glass && options.liquidGlass.enabled ? [createGlass(size, options.liquidGlass.intensity)] : [];
  const inner = box(
    'icon',
    { ...CENTRED, isolation: 'isolate', opacity: getIconAdjustmentsOpacity(options.iconAdjustments) },
    [image, ...overlays],
  );
  const shape = box('shape', clipTo(`${idPrefix}clip-icon-shape`), [inner]);
  const softShadow = getSoftShadowFilter(options, size);
  const shadow = box('shadow', softShadow ? { filter: softShadow } : {}, [box('offset', offset, [shape])]);
  const icon = { ...clipToLayers(shadow, layers.length + ICON_STACKING), key: 'icon' };
  return { clipPaths, elements: [...background, ...shadows, icon] };
}

function createLayerClipPaths(layer: BackgroundLayer, index: number, idPrefix: string): SceneClipPath[] {
  const path = getShapePath(layer.shape, layer.borderRadius);
  const clip = { id: `${idPrefix}clip-transform-${index}`, path, transform: getLayerClipTransform(layer) };
  return [{ id: `${idPrefix}clip-layer-${index}`, path }, ...(layer.clipIcon ? [clip] : [])];
}

function createGlass(size: number, intensity: number): SceneElement {
  const sheets = getLiquidGlassOverlayLayers(size, intensity).map(createGlassSheet);
  return box('glass', { isolation: 'isolate' }, sheets);
}

function createGlassSheet(layer: LiquidGlassOverlayLayer): SceneElement {
  const fills: Partial<Record<string, SceneImageName>> = {
    source: 'glass-source',
    frosted: 'frosted',
    refracted: 'refracted',
  };
  const fill = fills[layer.content];
  const { background, filter, transform } = layer;
  const style: CSSProperties = {
    opacity: layer.opacity,
    mixBlendMode: layer.mixBlendMode,
    ...(background && !fill && { background }),
    ...(filter && { filter }),
    ...(transform && { transform }),
  };
  return { ...box(layer.key, style), mask: layer.mask, ...(fill && { fill }) };
}

function box(key: string, style: CSSProperties, children: readonly SceneElement[] = []): SceneElement {
  return { key, kind: 'box', style: { ...FULL_SIZE, ...style }, children };
}

/** The glass masks under the names that the scene uses. */
export function nameGlassImages(masks: LiquidGlassMasks): Required<Omit<SceneImages, 'source'>> {
  return {
    'glass-source': masks.sourceDataUrl,
    rim: masks.rimMaskDataUrl,
    'top-rim': masks.topRimMaskDataUrl,
    specular: masks.specularMaskDataUrl,
    undershine: masks.undershineMaskDataUrl,
    ambient: masks.ambientMaskDataUrl,
    frosted: masks.frostedDataUrl,
    refracted: masks.refractedDataUrl,
  };
}

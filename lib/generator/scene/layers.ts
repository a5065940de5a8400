// How a background layer is painted and placed.
import { hexaToRgba } from '@/lib/utils/hexa-to-rgba';
import { type BackgroundLayer, type GradientStop, type PercentPoint, sortGradientStops } from '../processing-options';
import type { SceneStyle } from './types';

export function getLayerBackground(layer: BackgroundLayer): string {
  switch (layer.type) {
    case 'solid':
      return hexaToRgba(layer.color || '#000000FF');
    case 'linear-gradient':
      // 0 counts as unset, here and for the centre below.
      return `linear-gradient(${layer.angle || 90}deg, ${writeGradientStops(layer.stops)})`;
    case 'radial-gradient': {
      const { x, y } = layer.position ?? { x: 50, y: 50 };
      return `radial-gradient(circle at ${x || 50}% ${y || 50}%, ${writeGradientStops(layer.stops)})`;
    }
    default:
      return 'transparent';
  }
}

/** The layer's box on the canvas: inset, then rotated, then moved along the rotated axes. */
export function getLayerPlacement(layer: BackgroundLayer): SceneStyle {
  const rotation = layer.rotation ? [`rotate(${layer.rotation}deg)`] : [];
  const transform = [...rotation, ...writeOffset(layer.offset)].join(' ');
  return {
    position: 'absolute',
    inset: layer.margin > 0 ? `${layer.margin}%` : '0',
    ...(transform && { transform, transformOrigin: 'center' }),
  };
}

/** Returns a translation in percent of the element's own box, or an empty list for no offset. */
export function writeOffset(offset: PercentPoint | undefined): string[] {
  return offset && (offset.x !== 0 || offset.y !== 0) ? [`translate(${offset.x}%, ${offset.y}%)`] : [];
}

export function writeGradientStops(stops: readonly GradientStop[] = []): string {
  return sortGradientStops(stops)
    .map((stop) => `${hexaToRgba(stop.color)} ${stop.position}%`)
    .join(', ');
}

// How a background layer is painted and placed.
import { hexaToRgba } from '@/lib/utils/hexa-to-rgba';
import { type BackgroundLayer, type GradientStop, type PercentPoint, sortGradientStops } from '../processing-options';
import type { SceneStyle } from './types';

/** The layer's paint as a CSS background. */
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

/** The layer's box on the canvas: inset, then turned, then moved in the turned frame. */
export function getLayerPlacement(layer: BackgroundLayer): SceneStyle {
  const rotation = layer.rotation ? [`rotate(${layer.rotation}deg)`] : [];
  const transform = [...rotation, ...writeOffset(layer.offset)].join(' ');
  return {
    position: 'absolute',
    inset: layer.margin > 0 ? `${layer.margin}%` : '0',
    ...(transform && { transform, transformOrigin: 'center' }),
  };
}

/** A translation by percentages of the element's own box; none for no offset. */
export function writeOffset(offset: PercentPoint | undefined): string[] {
  return offset && (offset.x !== 0 || offset.y !== 0) ? [`translate(${offset.x}%, ${offset.y}%)`] : [];
}

/** The stops of a CSS gradient, in the order of their positions. */
export function writeGradientStops(stops: readonly GradientStop[] = []): string {
  return sortGradientStops(stops)
    .map((stop) => `${hexaToRgba(stop.color)} ${stop.position}%`)
    .join(', ');
}

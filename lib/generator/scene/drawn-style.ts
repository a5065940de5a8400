import {
  type BackgroundLayer,
  createDefaultProcessingOptions,
  getVisibleBackgroundLayers,
  type ProcessingOptions,
} from '../processing-options';
import { getLayerClipTransform } from '../shapes';

/**
 * The style without what leaves no trace in the drawing, such as the transparent layer that every new style has. It
 * draws the same with less work, and styles that look the same become equal.
 */
export function getDrawnStyle(options: ProcessingOptions): ProcessingOptions {
  const { shadow, liquidGlass } = createDefaultProcessingOptions();
  return {
    ...options,
    shadow: options.shadow.enabled ? options.shadow : shadow,
    liquidGlass: options.liquidGlass.enabled ? options.liquidGlass : liquidGlass,
    backgroundLayers: getVisibleBackgroundLayers(options).filter((layer) => isPainted(layer) || cutsIcon(layer)),
  };
}

function isPainted({ type, color }: BackgroundLayer): boolean {
  return type !== 'solid' || !/^#?[\da-f]{6}00$/i.test(color);
}

function cutsIcon(layer: BackgroundLayer): boolean {
  const isWholeCanvas = layer.shape === 'square' && !getLayerClipTransform(layer);
  return layer.clipIcon && !isWholeCanvas;
}

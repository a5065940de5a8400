import {
  type BackgroundLayer,
  createDefaultProcessingOptions,
  getVisibleBackgroundLayers,
  type ProcessingOptions,
} from '../processing-options';
import { getLayerClipTransform } from '../shapes';

/**
 * Returns the style without parts that have no visible effect, such as the transparent layer of every new style. The
 * result takes less work to draw, and is equal for styles that look the same.
 */
export function getDrawnStyle(options: ProcessingOptions): ProcessingOptions {
  const { shadow, liquidGlass } = createDefaultProcessingOptions();
  return {
    ...options,
    shadow: options.shadow.enabled ? options.shadow : shadow,
    liquidGlass: options.liquidGlass.enabled ? options.liquidGlass : liquidGlass,
    backgroundLayers: getVisibleBackgroundLayers(options).filter((layer) => isPainted(layer) || clipsIcon(layer)),
  };
}

function isPainted({ type, color }: BackgroundLayer): boolean {
  return type !== 'solid' || !/^#?[\da-f]{6}00$/i.test(color);
}

function clipsIcon(layer: BackgroundLayer): boolean {
  const isWholeCanvas = layer.shape === 'square' && !getLayerClipTransform(layer);
  return layer.clipIcon && !isWholeCanvas;
}

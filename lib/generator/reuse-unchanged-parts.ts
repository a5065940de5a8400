import type { ProcessingOptions } from './processing-options';

/**
 * Returns the new style, but with the old style's objects for all parts that are equal. Components that show one part
 * then don't re-render while the slider of another part is dragged.
 */
export function reuseUnchangedParts(last: ProcessingOptions, next: ProcessingOptions): ProcessingOptions {
  const lastLayers = new Map(last.backgroundLayers.map((layer) => [layer.id, layer]));
  const layers = next.backgroundLayers.map((layer) => keepEqual(lastLayers.get(layer.id), layer));
  const sameLayers =
    layers.length === last.backgroundLayers.length &&
    layers.every((layer, index) => layer === last.backgroundLayers[index]);
  return {
    ...next,
    iconAdjustments: keepEqual(last.iconAdjustments, next.iconAdjustments),
    iconOffset: keepEqual(last.iconOffset, next.iconOffset),
    liquidGlass: keepEqual(last.liquidGlass, next.liquidGlass),
    shadow: keepEqual(last.shadow, next.shadow),
    exportOptions: keepEqual(last.exportOptions, next.exportOptions),
    backgroundLayers: sameLayers ? last.backgroundLayers : layers,
  };
}

/** Compares small plain records. A different order of fields counts as a change, which only costs a render. */
function keepEqual<T>(last: T | undefined, next: T): T {
  return last !== undefined && JSON.stringify(last) === JSON.stringify(next) ? last : next;
}

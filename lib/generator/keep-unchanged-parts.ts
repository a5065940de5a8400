import type { ProcessingOptions } from './processing-options';

/**
 * The new style with the parts of the old one that are equal. Components that show one part then see by identity that
 * nothing changed for them, and rest while a slider of another part is dragged.
 */
export function keepUnchangedParts(last: ProcessingOptions, next: ProcessingOptions): ProcessingOptions {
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

/** Small plain records: another order of the fields only costs a render. */
function keepEqual<T>(last: T | undefined, next: T): T {
  return last !== undefined && JSON.stringify(last) === JSON.stringify(next) ? last : next;
}

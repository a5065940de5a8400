import type { BackgroundLayer, ProcessingOptions } from './processing-options';

/**
 * Makes the ids of layers unique, and those of the stops in each gradient: files and agents can repeat them, and a
 * change would then affect several layers. Equal styles get equal ids. Returns the given style if no id is repeated.
 */
export function ensureUniqueIds(options: ProcessingOptions): ProcessingOptions {
  const backgroundLayers = renameRepeated(options.backgroundLayers).map(ensureUniqueStopIds);
  const isSame = backgroundLayers.every((layer, index) => layer === options.backgroundLayers[index]);
  return isSame ? options : { ...options, backgroundLayers };
}

function ensureUniqueStopIds(layer: BackgroundLayer): BackgroundLayer {
  const stops = layer.stops && renameRepeated(layer.stops);
  return stops?.some((stop, index) => stop !== layer.stops?.[index]) ? { ...layer, stops } : layer;
}

/** The first item with an id keeps it. */
function renameRepeated<Item extends { readonly id: string }>(items: readonly Item[]): readonly Item[] {
  const given = new Set(items.map(({ id }) => id));
  const seen = new Set<string>();
  return items.map((item) => {
    if (!seen.has(item.id)) {
      seen.add(item.id);
      return item;
    }
    let count = 2;
    while (given.has(`${item.id}-${count}`)) count += 1;
    const id = `${item.id}-${count}`;
    given.add(id);
    return { ...item, id };
  });
}

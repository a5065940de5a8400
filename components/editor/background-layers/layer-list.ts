// The stack of background layers, from the bottom up. Each change gives a new list.
import type { BackgroundLayer } from '@/lib/generator/processing-options';
import { createRandomToken } from '@/lib/utils/random-token';

export type Layers = readonly BackgroundLayer[];

export function createLayer(): BackgroundLayer {
  return {
    id: createRandomToken(),
    type: 'solid',
    color: '#000000FF',
    shape: 'square',
    borderRadius: 0,
    margin: 0,
    rotation: 0,
    clipIcon: false,
    visible: true,
  };
}

export function updateLayer(layers: Layers, id: string, fields: Partial<BackgroundLayer>): Layers {
  return layers.map((layer) => (layer.id === id ? { ...layer, ...fields } : layer));
}

/** Returns the same list when the layer can't be moved there. */
export function moveLayer(layers: Layers, id: string, to: number): Layers {
  const from = layers.findIndex((layer) => layer.id === id);
  const layer = layers[from];
  if (!layer || !layers[to] || from === to) return layers;
  return layers.toSpliced(from, 1).toSpliced(to, 0, layer);
}

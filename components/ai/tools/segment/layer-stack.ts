import type { StepHistory } from '../basic-edit/edit-history';
import type { SegmentLayers } from './segment-service';

const MAX_ENTRIES = 20;

export type LayerHistory = StepHistory<SegmentLayers>;

export function recordLayers({ entries, index }: LayerHistory, layers: SegmentLayers): LayerHistory {
  const kept = [...entries.slice(0, index + 1), layers].slice(-MAX_ENTRIES);
  return { entries: kept, index: kept.length - 1 };
}

export const sortByDisplayOrder = (layers: SegmentLayers): SegmentLayers =>
  layers.toSorted((a, b) => a.displayOrder - b.displayOrder);

/** Moves a layer to position `to`, counted from the bottom up, and renumbers all layers. */
export function moveSegmentLayer(layers: SegmentLayers, id: string, to: number): SegmentLayers {
  // The service lists layers in the order of the model's output, not in the order of the stack.
  const stack = sortByDisplayOrder(layers);
  const from = stack.findIndex((layer) => layer.id === id);
  const layer = stack[from];
  if (!layer || !stack[to] || from === to) return layers;
  return stack
    .toSpliced(from, 1)
    .toSpliced(to, 0, layer)
    .map((entry, displayOrder) => ({ ...entry, displayOrder }));
}

/** Returns the layers to draw, from the bottom up. */
export const listVisibleLayers = (layers: SegmentLayers): SegmentLayers =>
  sortByDisplayOrder(layers.filter(({ isDeleted }) => !isDeleted));

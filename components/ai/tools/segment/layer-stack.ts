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

/** The layer takes the place of the one that is there, counted from the bottom up. All are numbered anew. */
export function moveSegmentLayer(layers: SegmentLayers, id: string, to: number): SegmentLayers {
  // The service lists them as the model has made them, which isn't how they lie on each other.
  const stack = sortByDisplayOrder(layers);
  const from = stack.findIndex((layer) => layer.id === id);
  const layer = stack[from];
  if (!layer || !stack[to] || from === to) return layers;
  return stack
    .toSpliced(from, 1)
    .toSpliced(to, 0, layer)
    .map((one, displayOrder) => ({ ...one, displayOrder }));
}

/** What is drawn, from the bottom up. */
export const listVisibleLayers = (layers: SegmentLayers): SegmentLayers =>
  sortByDisplayOrder(layers.filter(({ isDeleted }) => !isDeleted));

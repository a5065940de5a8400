import type { StepHistory } from '../basic-edit/edit-history';
import type { SegmentLayers } from './segment-service';

const MAX_ENTRIES = 20;

export type LayerHistory = StepHistory<SegmentLayers>;

export function recordLayers({ entries, index }: LayerHistory, layers: SegmentLayers): LayerHistory {
  const kept = [...entries.slice(0, index + 1), layers].slice(-MAX_ENTRIES);
  return { entries: kept, index: kept.length - 1 };
}

/** The layer takes the place of the one that is there. All are numbered anew. */
export function moveSegmentLayer(layers: SegmentLayers, id: string, to: number): SegmentLayers {
  const from = layers.findIndex((layer) => layer.id === id);
  const layer = layers[from];
  if (!layer || !layers[to] || from === to) return layers;
  return layers
    .toSpliced(from, 1)
    .toSpliced(to, 0, layer)
    .map((one, displayOrder) => ({ ...one, displayOrder }));
}

/** What is drawn, from the bottom up. */
export const listVisibleLayers = (layers: SegmentLayers): SegmentLayers =>
  layers.filter(({ isDeleted }) => !isDeleted).sort((a, b) => a.displayOrder - b.displayOrder);

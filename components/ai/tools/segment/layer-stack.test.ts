import { expect, test } from 'vitest';
import { stepThrough } from '../basic-edit/edit-history';
import { type LayerHistory, recordLayers } from './layer-stack';
import type { SegmentLayers } from './segment-service';

test('the last 20 changes can be undone, and a new one ends the way forward', () => {
  const lists = Array.from({ length: 22 }, (): SegmentLayers => []);
  const history = lists.reduce<LayerHistory>(recordLayers, { entries: [], index: -1 });
  expect([history.entries.length, history.index, history.entries[0] === lists[2]]).toEqual([20, 19, true]);
  const undone = stepThrough(history, -1);
  const changed = undone && recordLayers(undone, []);
  expect([changed?.entries.length, changed && stepThrough(changed, 1)]).toEqual([20, null]);
});

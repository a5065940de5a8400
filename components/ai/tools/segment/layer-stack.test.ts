import { expect, test } from 'vitest';
import { stepThrough } from '../basic-edit/edit-history';
import { type LayerHistory, moveSegmentLayer, recordLayers, sortByDisplayOrder } from './layer-stack';
import type { SegmentLayers } from './segment-service';

test('the last 20 states are kept, and a new change discards the undone ones', () => {
  const lists = Array.from({ length: 22 }, (): SegmentLayers => []);
  const history = lists.reduce<LayerHistory>(recordLayers, { entries: [], index: -1 });
  expect([history.entries.length, history.index, history.entries[0] === lists[2]]).toEqual([20, 19, true]);
  const undone = stepThrough(history, -1);
  const changed = undone && recordLayers(undone, []);
  expect([changed?.entries.length, changed && stepThrough(changed, 1)]).toEqual([20, null]);
});

test('a layer moves to where it is dropped, whatever order the service lists the layers in', () => {
  const layer = (id: string, displayOrder: number) => {
    return { id, displayOrder, layerIdx: 0, imageUrl: '', imageR2Key: '', isDeleted: false };
  };
  const listed = [layer('top', 2), layer('bottom', 0), layer('middle', 1)];
  const move = (id: string, to: number) =>
    sortByDisplayOrder(moveSegmentLayer(listed, id, to)).map((entry) => [entry.id, entry.displayOrder].join(' '));
  expect(move('top', 0)).toEqual(['top 0', 'bottom 1', 'middle 2']);
  expect(move('bottom', 1)).toEqual(['middle 0', 'bottom 1', 'top 2']);
  expect(moveSegmentLayer(listed, 'top', 2)).toBe(listed);
});

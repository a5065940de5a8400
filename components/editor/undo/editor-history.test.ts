import { expect, test } from 'vitest';
import { createDefaultProcessingOptions, type ProcessingOptions } from '@/lib/generator/processing-options';
import { EditorHistory, type EditorHistorySnapshot } from './editor-history';

const style = (fields: Partial<ProcessingOptions> = {}) => ({ ...createDefaultProcessingOptions(), ...fields });
const image = (id: string, preview = `glimbra-local://material/${id}`) => ({ id, file: null, preview });

function snapshot(iconScale: number, fields: Partial<EditorHistorySnapshot> = {}): EditorHistorySnapshot {
  return {
    processingOptions: style({ iconScale }),
    selectedBackgroundLayerId: 'default',
    uploadedImages: [],
    currentImageIndex: 0,
    currentSourceImageUrl: null,
    currentSourceImageId: null,
    currentAiImageId: null,
    ...fields,
  };
}

function record(scales: readonly number[], maxEntries?: number) {
  const history = new EditorHistory(maxEntries);
  for (const scale of scales) history.record(snapshot(scale));
  return history;
}

const scaleOf = (entry: EditorHistorySnapshot | null) => entry?.processingOptions.iconScale;

test('undoes and redoes, and drops undone states when a new one is recorded', () => {
  const history = record([1, 2, 3]);
  expect([history.canRedo, scaleOf(history.redo())]).toEqual([false, undefined]);
  expect([scaleOf(history.undo()), scaleOf(history.undo()), history.undo()]).toEqual([2, 1, null]);
  expect(scaleOf(history.redo())).toBe(2);
  expect(history.record(snapshot(2))).toBe(false);
  expect(history.canRedo).toBe(true);
  expect(history.record(snapshot(9))).toBe(true);
  expect([history.size, history.canRedo, scaleOf(history.undo())]).toEqual([3, false, 2]);
  history.replaceCurrent(snapshot(5));
  expect([scaleOf(history.getCurrentSnapshot()), scaleOf(history.redo())]).toEqual([5, 9]);
});

test.each([
  [3, [1, 2, 3, 4, 5], [3, 4, 5]],
  [2.9, [1, 2, 3], [2, 3]],
  [0, [1, 2], [2]],
])('with a limit of %d, keeps the newest states', (maxEntries, scales, kept) => {
  const history = record(scales, maxEntries);
  const found = [scaleOf(history.getCurrentSnapshot())];
  while (history.canUndo) found.unshift(scaleOf(history.undo()));
  expect(found).toEqual(kept);
});

const long = (middle: string) => `data:${'a'.repeat(64)}${middle}${'z'.repeat(64)}`;
const reversed = Object.fromEntries(Object.entries(style({ iconScale: 1 })).reverse()) as unknown as ProcessingOptions;

test.each<[string, Partial<EditorHistorySnapshot>, boolean]>([
  ['the selection of another layer', { selectedBackgroundLayerId: 'light' }, false],
  ['the same style with its keys in another order', { processingOptions: reversed }, false],
  ['a change in the middle of a long preview', { uploadedImages: [image('a', long('2'))] }, false],
  ['a preview of another length', { uploadedImages: [image('a', long('22'))] }, true],
  ['a new name for an image', { uploadedImages: [{ ...image('a', long('1')), displayName: 'Rocket' }] }, true],
  ['a new cloud id', { currentAiImageId: 'ai_1' }, true],
  [
    'a change of the export options',
    { processingOptions: style({ iconScale: 1, exportOptions: { ...style().exportOptions, scales: [2] } }) },
    true,
  ],
])('decides correctly whether %s counts as a new state', (_, change, isNew) => {
  const history = new EditorHistory();
  const before = snapshot(1, { uploadedImages: [image('a', long('1'))] });
  history.record(before);
  expect(history.record({ ...before, ...change })).toBe(isNew);
});

test('a deleted material is removed from every state, and nothing else is', () => {
  const history = new EditorHistory();
  const shows = (id: string) => ({ uploadedImages: [image('x'), image(id)], currentImageIndex: 1 });
  history.record(snapshot(1, { ...shows('a'), currentSourceImageId: 'a', currentSourceImageUrl: 'a.png' }));
  history.record(snapshot(2, { ...shows('b'), currentAiImageId: 'b' }));
  history.record(snapshot(3, { ...shows('a'), currentSourceImageId: 'c', currentAiImageId: 'a' }));
  expect(history.unlinkMaterial('nowhere')).toBe(false);
  expect(history.unlinkMaterial('a')).toBe(true);
  expect(history.getCurrentSnapshot()).toEqual(snapshot(3));
  expect(history.undo()).toEqual(snapshot(2, { ...shows('b'), currentAiImageId: 'b' }));
  expect(history.undo()).toEqual(snapshot(1));
});

test('states are independent copies, which only share their files', () => {
  const file = new File(['x'], 'x.png');
  const given = { ...snapshot(1), uploadedImages: [{ ...image('a'), file }] };
  const history = new EditorHistory();
  history.record(given);
  Object.assign(given.uploadedImages[0] ?? {}, { id: 'changed' });
  const first = history.getCurrentSnapshot();
  expect(first?.uploadedImages[0]).toEqual({ ...image('a'), file });
  expect(first?.uploadedImages[0]?.file).toBe(file);
  Object.assign(first?.processingOptions.shadow ?? {}, { blur: 99 });
  expect(history.getCurrentSnapshot()?.processingOptions).toEqual(style({ iconScale: 1 }));
});

import { expect, test } from 'vitest';
import { normalizeProcessingOptions } from './processing-options';
import { ensureUniqueIds } from './unique-ids';

test('layers and stops that share an id get unique ids, the same each time', () => {
  const stops = [
    { id: 'a', color: '#000000FF', position: 0 },
    { id: 'a', color: '#FFFFFFFF', position: 100 },
  ];
  const style = normalizeProcessingOptions({
    backgroundLayers: [{ id: 'sky', type: 'linear-gradient', stops }, { id: 'sky' }, { id: 'sky-2' }, { id: 'sky' }],
  });
  const own = ensureUniqueIds(style);
  expect(own.backgroundLayers.map(({ id }) => id)).toEqual(['sky', 'sky-3', 'sky-2', 'sky-4']);
  expect(own.backgroundLayers[0]?.stops?.map(({ id }) => id)).toEqual(['a', 'a-2']);
  expect(ensureUniqueIds(style)).toEqual(own);
  expect(ensureUniqueIds(own)).toBe(own);
});

import { expect, test } from 'vitest';
import { createDefaultBackgroundLayer, normalizeProcessingOptions } from './processing-options';
import { reuseUnchangedParts } from './reuse-unchanged-parts';

const layers = [createDefaultBackgroundLayer(), createDefaultBackgroundLayer('second')];
const last = normalizeProcessingOptions({ backgroundLayers: layers });

test('a change of one part keeps the objects of all others', () => {
  const blurred = normalizeProcessingOptions({ ...last, shadow: { ...last.shadow, blur: 20 } });
  const next = reuseUnchangedParts(last, blurred);
  expect(next).toEqual(blurred);
  const changed = Object.entries(next).filter(([field, value]) => value !== last[field as keyof typeof last]);
  expect(changed.map(([field]) => field)).toEqual(['shadow']);
});

test('layers are compared one by one, in any order', () => {
  const [first, second] = last.backgroundLayers;
  const turned = normalizeProcessingOptions({ ...last, backgroundLayers: [{ ...second, rotation: 5 }, { ...first }] });
  const next = reuseUnchangedParts(last, turned);
  expect(next).toEqual(turned);
  expect(next.backgroundLayers[1]).toBe(first);
  expect(next.backgroundLayers[0]).not.toBe(second);
});

import { expect, test } from 'vitest';
import { createDefaultBackgroundLayer, normalizeProcessingOptions } from './processing-options';
import { reuseUnchangedParts } from './reuse-unchanged-parts';

const layers = [createDefaultBackgroundLayer(), createDefaultBackgroundLayer('second')];
const last = normalizeProcessingOptions({ backgroundLayers: layers });

test('changing one part of a style keeps the objects of all other parts', () => {
  const blurred = normalizeProcessingOptions({ ...last, shadow: { ...last.shadow, blur: 20 } });
  const next = reuseUnchangedParts(last, blurred);
  expect(next).toEqual(blurred);
  const changed = Object.entries(next).filter(([field, value]) => value !== last[field as keyof typeof last]);
  expect(changed.map(([field]) => field)).toEqual(['shadow']);
});

test('an unchanged layer keeps its object even when layers are reordered', () => {
  const [first, second] = last.backgroundLayers;
  const turned = normalizeProcessingOptions({ ...last, backgroundLayers: [{ ...second, rotation: 5 }, { ...first }] });
  const next = reuseUnchangedParts(last, turned);
  expect(next).toEqual(turned);
  expect(next.backgroundLayers[1]).toBe(first);
  expect(next.backgroundLayers[0]).not.toBe(second);
});

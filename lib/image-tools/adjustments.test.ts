import { expect, test } from 'vitest';
import { applyBasicAdjustments, NO_ADJUSTMENTS } from './adjustments';

const adjust = (color: readonly number[], change: Partial<typeof NO_ADJUSTMENTS>) => {
  const source = Uint8ClampedArray.from(color);
  const target = new Uint8ClampedArray(4);
  applyBasicAdjustments(source, { ...NO_ADJUSTMENTS, ...change }, target);
  return [...target];
};

test.each([
  ['no adjustments', {}, [200, 100, 50, 9]],
  ['no saturation', { saturation: 0 }, [124, 124, 124, 9]],
  ['no contrast', { contrast: 0 }, [128, 128, 128, 9]],
  ['half the brightness', { brightness: 50 }, [100, 50, 25, 9]],
  ['more brightness than a channel can hold', { brightness: 200 }, [255, 200, 100, 9]],
  ['all adjustments at once', { brightness: 110, contrast: 120, saturation: 150 }, [255, 90, 0, 9]],
] as const)('computes a colour with %s', (_, change, expected) => {
  expect(adjust([200, 100, 50, 9], change)).toEqual(expected);
});

test('rounds halves to the even neighbour', () => {
  expect(adjust([1, 3, 5, 255], { brightness: 50, saturation: 100 })).toEqual([0, 2, 2, 255]);
});

import { expect, test } from 'vitest';
import { AI_UPSCALE_MODELS } from '@/lib/ai/image-tool-models';
import { chooseFactor, isTooLargeFor, listAllowedFactors } from './scale-factors';

const get = (id: string) => {
  const model = AI_UPSCALE_MODELS.get(id);
  if (!model) throw new Error(id);
  return model;
};

test.each([
  ['topaz-upscale', 1000, '4', ['2', '4'], '4'],
  ['topaz-upscale', 5000, '4', ['2'], '2'],
  ['topaz-upscale', 9000, '2', [], null],
  ['topaz-upscale', null, null, ['2', '4'], '2'],
  ['real-esrgan', 1440, '3', ['2', '3', '4'], '3'],
  ['recraft-crisp-upscale', 1000, '2', null, null],
])('with %s, an image of %s px and the chosen factor %s can be enlarged by %j', (id, side, chosen, allowed, factor) => {
  const size = side === null ? null : { width: side, height: 10 };
  expect(listAllowedFactors(get(id), size)).toEqual(allowed);
  expect(chooseFactor(get(id), allowed, chosen)).toBe(factor);
});

test('a model may accept only smaller images', () => {
  const sides = [1440, 1441].map((height) => isTooLargeFor(get('real-esrgan'), { width: 1, height }));
  expect(sides).toEqual([false, true]);
  expect(isTooLargeFor(get('topaz-upscale'), { width: 1, height: 20_000 })).toBe(false);
});

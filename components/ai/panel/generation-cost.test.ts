import { expect, test } from 'vitest';
import { describeImageCount, generationCostText } from './generation-cost';

const model = { id: 'm', name: 'M', description: '', costMultiplier: 1.5, supportsReferenceImages: true };
const pricing = { hasDynamicPricing: true, inputCostPerMegapixel: 0.25 };

test.each([
  [{ ...model, ...pricing }, 2.4, '4.20'],
  [{ ...model, ...pricing, hasDynamicPricing: false }, 2.4, '3.00'],
  [{ ...model, ...pricing }, 0, '3.00'],
])('references cost credits only if the model charges for their size (case %#)', (priced, megapixels, text) => {
  expect(generationCostText(priced, 2, megapixels)).toBe(text);
});

test('the number of images follows the rules of each language', () => {
  const counts = ['images', '张图片', '枚', '장'].map((images) => describeImageCount(1, images));
  expect(counts).toEqual(['1 image', '1 张图片', '1枚', '1장']);
});

import { expect, it } from 'vitest';
import { isIconSetModel, pickIconSetModel } from './icon-set-models';

it.each([
  ['recraft-v4.1-pro-svg', true],
  ['gpt-image-2.6-flare', true],
  ['gpt-image-2.6-sunburst-max', true],
  ['recraft-v4-svg', false],
  ['gpt-image-2.5-flare', false],
  ['gpt-image-2.6-flare-ultra', false],
  ['seeddream-5-lite', false],
  [null, false],
])('whether the model %s can draw icon sets: %s', (id, draws) => {
  expect(isIconSetModel(id)).toBe(draws);
});

it('picks the requested model, otherwise the default of the format, otherwise any suitable one', () => {
  const available = [
    'seeddream-5-lite',
    'gpt-image-2.6-sunburst',
    'recraft-v4.1-pro-svg',
    'gpt-image-2.6-flare-medium',
  ];
  expect(pickIconSetModel(available, 'png', 'gpt-image-2.6-sunburst')).toBe('gpt-image-2.6-sunburst');
  expect(pickIconSetModel(available, undefined, 'recraft-v4.1-pro-svg')).toBe('gpt-image-2.6-flare-medium');
  expect(pickIconSetModel(available, 'svg', 'gpt-image-2.6-sunburst')).toBe('recraft-v4.1-pro-svg');
  expect(pickIconSetModel(['seeddream-5-lite'], 'png', 'seeddream-5-lite')).toBeUndefined();
});

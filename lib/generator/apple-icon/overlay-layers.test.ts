import { expect, test } from 'vitest';
import { createDefaultProcessingOptions } from '../processing-options';
import { createLiquidGlassMasks, getLiquidGlassOverlayLayers } from '.';

test('stacks the layers from the refracting rim to the shaded corners', () => {
  const layers = getLiquidGlassOverlayLayers(800, 100);
  expect(layers.map(({ key, mask, content, mixBlendMode }) => `${key}: ${mask}, ${content}, ${mixBlendMode}`)).toEqual([
    'rim-refract: rim, refracted, normal',
    'rim-source: rim, source, normal',
    'rim-frost: rim, frosted, normal',
    'highlight-leading: top-rim, fill, screen',
    'highlight-trailing: undershine, fill, screen',
    'corner-specular: specular, fill, screen',
    'corner-occlusion: ambient, fill, multiply',
  ]);
  expect(layers[0]).toMatchObject({ opacity: 0.18, transform: 'scale(1.0056)' });
  expect(layers[3]).toMatchObject({
    opacity: 0.94,
    filter: 'blur(3.2px)',
    background:
      'linear-gradient(315deg, rgba(255, 255, 255, 0.5600) 0%, rgba(212, 245, 255, 0.3584) 22%, ' +
      'rgba(255, 255, 255, 0.0896) 52%, rgba(255, 255, 255, 0.0000) 78%)',
  });
});

test.each([
  [150, 100],
  [-10, 0],
])('an intensity of %d counts as %d', (given, counted) => {
  expect(getLiquidGlassOverlayLayers(400, given)).toEqual(getLiquidGlassOverlayLayers(400, counted));
});

test('the icon itself replaces its masks where nothing can be drawn', async () => {
  const masks = await createLiquidGlassMasks('data:,icon', 400, 60, createDefaultProcessingOptions());
  expect(Object.values(masks)).toEqual(Array(8).fill('data:,icon'));
});

import { expect, test } from 'vitest';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { normalizeProcessingOptions, type PartialProcessingOptions } from '../processing-options';
import { paintPicture } from '../test-images';
import { createIconScene } from './icon-scene';
import { drawLongShadow } from './long-shadow-image';
import { writeSceneMarkup } from './markup';
import type { SceneImages } from './types';

const SIZE = 256;

const source = paintPicture(200, 100, (context) => {
  context.fillStyle = 'red';
  context.fillRect(20, 10, 160, 50);
  context.fillStyle = 'rgba(0, 0, 255, 0.4)';
  context.fillRect(60, 50, 60, 40);
});

async function draw(style: PartialProcessingOptions, shadowImage: boolean): Promise<Uint8ClampedArray> {
  const options = normalizeProcessingOptions({ ...style, iconAdjustments: { opacity: 60 } });
  const shadow = shadowImage ? await drawLongShadow(source, options, SIZE) : undefined;
  const images: SceneImages = { source, ...(shadow && { 'long-shadow': shadow }) };
  const markup = writeSceneMarkup(createIconScene(options, SIZE, { shadowImage }), SIZE, images);
  const context = new OffscreenCanvas(SIZE, SIZE).getContext('2d');
  context?.drawImage(await loadPicture(`data:image/svg+xml;base64,${btoa(markup)}`, 'no scene'), 0, 0);
  return context?.getImageData(0, 0, SIZE, SIZE).data ?? new Uint8ClampedArray();
}

test.each<[string, PartialProcessingOptions]>([
  ['faint', { shadow: { color: '#20304008', angle: 30, length: 100 } }],
  [
    'turned, in a shape and clipped',
    {
      iconScale: 50,
      iconRotation: 25,
      iconShape: 'circle',
      backgroundLayers: [{ shape: 'circle', color: '#FFFF00FF' }],
    },
  ],
  ['coming in from outside', { iconOffset: { x: -45, y: -20 }, shadow: { color: '#00000020', angle: 10, length: 80 } }],
])('a shadow that is %s looks the same as one image and as its copies', async (_name, style) => {
  const shadow = { enabled: true, type: 'long', ...style.shadow } as const;
  const [image, copies] = await Promise.all([draw({ ...style, shadow }, true), draw({ ...style, shadow }, false)]);
  const differences = image.map((value, at) => Math.abs(value - (copies[at] ?? 0)) * ((copies[at | 3] ?? 0) / 255));
  expect(copies.some((value, at) => at % 4 === 3 && value > 0)).toBe(true);
  expect(differences.reduce((sum, difference) => sum + difference, 0) / differences.length).toBeLessThan(2);
  expect(differences.filter((difference) => difference > 24).length / differences.length).toBeLessThan(0.01);
});

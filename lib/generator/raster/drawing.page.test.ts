import { expect, test } from 'vitest';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { createLiquidGlassMasks } from '../apple-icon';
import { normalizeProcessingOptions, type PartialProcessingOptions } from '../processing-options';
import { createIconScene, nameGlassImages } from '../scene/icon-scene';
import { writeSceneMarkup } from '../scene/markup';
import { paintPicture } from '../test-images';
import { drawIcon } from './drawing';

const SIZE = 300;

const source = paintPicture(200, 100, (context) => {
  context.fillStyle = 'red';
  context.fillRect(20, 10, 160, 50);
  context.fillStyle = 'rgba(0, 0, 255, 0.4)';
  context.fillRect(60, 50, 60, 40);
});

/** The whole scene as the page engine draws it from markup. */
async function drawFromMarkup(style: PartialProcessingOptions): Promise<Uint8ClampedArray> {
  const options = normalizeProcessingOptions(style);
  const glass =
    options.liquidGlass.enabled &&
    nameGlassImages(await createLiquidGlassMasks(source, SIZE, options.liquidGlass.intensity, options));
  const markup = writeSceneMarkup(createIconScene(options, SIZE, { glass: glass !== false }), SIZE, {
    source,
    ...glass,
  });
  const context = new OffscreenCanvas(SIZE, SIZE).getContext('2d');
  context?.drawImage(await loadPicture(`data:image/svg+xml;base64,${btoa(markup)}`, 'no scene'), 0, 0);
  return context?.getImageData(0, 0, SIZE, SIZE).data ?? new Uint8ClampedArray();
}

const long = { enabled: true, type: 'long' } as const;

test.each<[string, PartialProcessingOptions]>([
  [
    'adjusted, turned, moved and clipped twice',
    {
      iconScale: 130,
      iconRotation: 25,
      iconOffset: { x: 12, y: -7 },
      iconShape: 'squircle',
      iconAdjustments: { brightness: 130, contrast: 70, saturation: 40, opacity: 60 },
      backgroundLayers: [
        { shape: 'circle', color: '#FFFF00FF', margin: 5 },
        { shape: 'rounded', borderRadius: 30, color: '#00FF0040', rotation: 30, clipIcon: true },
      ],
    },
  ],
  [
    'with a soft shadow from outside',
    { iconOffset: { x: -70, y: 0 }, shadow: { enabled: true, blur: 12, offsetX: 150, offsetY: 20, opacity: 80 } },
  ],
  [
    'under glass, with a soft shadow',
    {
      iconScale: 70,
      iconOffset: { x: 5, y: 0 },
      iconAdjustments: { opacity: 80 },
      liquidGlass: { enabled: true, intensity: 100 },
      shadow: { enabled: true },
      backgroundLayers: [{ shape: 'circle', color: '#203040FF' }],
    },
  ],
  ['with a faint long shadow', { shadow: { ...long, color: '#20304008', angle: 30, length: 100 } }],
  [
    'with a long shadow, turned, in a shape and clipped',
    {
      iconScale: 50,
      iconRotation: 25,
      iconShape: 'circle',
      iconAdjustments: { opacity: 60 },
      shadow: long,
      backgroundLayers: [{ shape: 'circle', color: '#FFFF00FF' }],
    },
  ],
  [
    'with a long shadow from outside',
    { iconOffset: { x: -45, y: -20 }, shadow: { ...long, color: '#00000020', angle: 10, length: 80 } },
  ],
])('an icon %s is painted as its markup shows it', async (_name, style) => {
  const { image } = await drawIcon(source, normalizeProcessingOptions(style), SIZE);
  const expected = await drawFromMarkup(style);
  // Colours count as much as one sees of them.
  const differences = image.data.map(
    (value, at) => Math.abs(value - (expected[at] ?? 0)) * ((expected[at | 3] ?? 0) / 255),
  );
  expect(expected.some((value, at) => at % 4 === 3 && value > 0)).toBe(true);
  expect(differences.reduce((sum, difference) => sum + difference, 0) / differences.length).toBeLessThan(2);
  expect(differences.filter((difference) => difference > 24).length / differences.length).toBeLessThan(0.01);
});

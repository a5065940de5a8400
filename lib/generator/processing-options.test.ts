import { expect, test } from 'vitest';
import { getIconAdjustmentsFilter, getIconAdjustmentsOpacity } from './icon-adjustments';
import {
  createDefaultBackgroundLayer,
  createDefaultProcessingOptions,
  getVisibleBackgroundLayers,
  normalizeProcessingOptions,
  type PartialProcessingOptions,
} from './processing-options';

test.each([undefined, null, {}, { backgroundLayers: [] }])('%j becomes the default style', (style) => {
  expect(normalizeProcessingOptions(style)).toStrictEqual(createDefaultProcessingOptions());
});

test('merges given fields into the defaults, one level deep', () => {
  const style = normalizeProcessingOptions({
    iconScale: 50,
    iconOffset: { x: 10 },
    shadow: { type: 'long' },
    exportOptions: { scales: [2, 3] },
    iconAdjustments: { brightness: 250, opacity: -3 },
  });
  const defaults = createDefaultProcessingOptions();
  expect(style).toStrictEqual({
    ...defaults,
    iconScale: 50,
    iconOffset: { x: 10, y: 0 },
    shadow: { ...defaults.shadow, type: 'long' },
    exportOptions: { ...defaults.exportOptions, scales: [2, 3] },
    iconAdjustments: { brightness: 200, contrast: 100, saturation: 100, opacity: 0 },
  });
  expect(getIconAdjustmentsFilter(style.iconAdjustments)).toBe('brightness(200%) contrast(100%) saturate(100%)');
  expect(getIconAdjustmentsOpacity(style.iconAdjustments)).toBe(0);
});

test('keeps unknown fields', () => {
  expect(normalizeProcessingOptions(JSON.parse('{"later": 1}'))).toMatchObject({ later: 1 });
});

test('names layers by position, and lets only the default one clip the icon', () => {
  const { backgroundLayers } = normalizeProcessingOptions({
    backgroundLayers: [{}, {}, { id: 'abc' }, { id: 'default' }, { id: '', clipIcon: true, visible: false }],
  });
  expect(backgroundLayers.map(({ id, clipIcon }) => [id, clipIcon])).toEqual([
    ['default', true],
    ['layer-2', false],
    ['abc', false],
    ['default', true],
    ['layer-5', true],
  ]);
  expect(getVisibleBackgroundLayers({ backgroundLayers })).toHaveLength(4);
});

test.each([
  ['a gradient without stops', { type: 'linear-gradient' }, ['#000000FF 0', '#FFFFFFFF 100']],
  ['a gradient with only a colour', { type: 'radial-gradient', color: '#FF7A00FF' }, ['#FF7A00FF 0', '#FFFFFFFF 100']],
  [
    'a gradient with stops out of range',
    { type: 'linear-gradient', stops: [{ position: 150 }, null, { color: '#11223344', position: -5 }, {}] },
    ['#000000FF 100', '#11223344 0', '#FFFFFFFF 100'],
  ],
  ['a solid layer', { type: 'solid', stops: [{ position: 1 }] }, undefined],
  ['a layer without a type', {}, undefined],
] as const)('normalises the stops of %s', (_name, layer, expected) => {
  const { stops } = normalizeProcessingOptions({ backgroundLayers: [layer] }).backgroundLayers[0] ?? {};
  expect(stops?.map(({ color, position }) => `${color} ${position}`)).toEqual(expected);
  expect(new Set(stops?.map(({ id }) => id)).size).toBe(stops?.length ?? 0);
});

test('completes centre and offset only if they are given', () => {
  const { backgroundLayers } = normalizeProcessingOptions({
    backgroundLayers: [
      { position: { x: 0 }, offset: { y: 3 } },
      { id: 'b', clipIcon: true },
    ],
  });
  expect(backgroundLayers[0]).toMatchObject({ position: { x: 0, y: 50 }, offset: { x: 0, y: 3 } });
  expect(backgroundLayers[1]).toStrictEqual(createDefaultBackgroundLayer('b'));
});

test('replaces values of the wrong type with defaults', () => {
  const style: PartialProcessingOptions = JSON.parse(`{
    "iconScale": "100%", "iconRotation": null, "iconShape": 4, "iconOffset": { "x": "1px", "y": 2 },
    "iconAdjustments": { "brightness": "url(//example.com)", "contrast": 1e999 },
    "liquidGlass": true, "shadow": { "blur": [], "color": 123, "enabled": "yes", "later": 1 },
    "exportOptions": { "scales": [50, 2, "3", 2], "formats": ["exe"], "pngQuantize": 0 },
    "backgroundLayers": ["layer", { "id": 7, "color": 123, "type": "radial-gradient", "angle": "0deg, url(//a.b)",
      "position": "left", "offset": { "x": null }, "visible": "no", "shape": "star",
      "stops": [5, { "color": {}, "position": "50%" }, { "id": "b", "color": "#11223344" }] }]
  }`);
  const defaults = createDefaultProcessingOptions();
  expect(normalizeProcessingOptions(style)).toEqual({
    ...defaults,
    iconOffset: { x: 0, y: 2 },
    shadow: { ...defaults.shadow, later: 1 },
    exportOptions: { ...defaults.exportOptions, scales: [2] },
    backgroundLayers: [
      {
        ...createDefaultBackgroundLayer(),
        type: 'radial-gradient',
        shape: 'star',
        offset: { x: 0, y: 0 },
        stops: [
          { id: expect.any(String), color: '#000000FF', position: 0 },
          { id: 'b', color: '#11223344', position: 100 },
        ],
      },
    ],
  });
  const broken: PartialProcessingOptions = JSON.parse(
    '{ "backgroundLayers": 5, "exportOptions": { "scales": "all" } }',
  );
  expect(normalizeProcessingOptions(broken)).toStrictEqual(defaults);
});

import { expect, test } from 'vitest';
import { normalizeProcessingOptions, type PartialProcessingOptions } from '../processing-options';
import { createIconScene } from './icon-scene';
import { getLayerBackground } from './layers';
import { getLongShadowCopies, getSoftShadowFilter } from './shadows';

const stops = [
  { id: 'b', color: '#FFFFFFFF', position: 100 },
  { id: 'a', color: '#FF000080', position: 10 },
];
const gradient = 'rgba(255, 0, 0, 0.5019607843137255) 10%, rgba(255, 255, 255, 1) 100%';

test.each([
  [{ type: 'solid', color: '#102030FF' }, 'rgba(16, 32, 48, 1)'],
  [{ type: 'solid', color: '' }, 'rgba(0, 0, 0, 1)'],
  [{ type: 'linear-gradient', angle: 0, stops }, `linear-gradient(90deg, ${gradient})`],
  [{ type: 'linear-gradient', angle: 45, stops }, `linear-gradient(45deg, ${gradient})`],
  [{ type: 'radial-gradient', position: { x: 0, y: 30 }, stops }, `radial-gradient(circle at 50% 30%, ${gradient})`],
] as const)('paints the background layer %j', (layer, expected) => {
  const [normalized] = normalizeProcessingOptions({ backgroundLayers: [layer] }).backgroundLayers;
  expect(normalized && getLayerBackground(normalized)).toBe(expected);
});

test('paints nothing for an unknown layer type', () => {
  const [layer] = normalizeProcessingOptions(JSON.parse('{"backgroundLayers": [{"type": "noise"}]}')).backgroundLayers;
  expect(layer && getLayerBackground(layer)).toBe('transparent');
});

function shade(shadow: PartialProcessingOptions['shadow'], style: PartialProcessingOptions = {}) {
  return normalizeProcessingOptions({ ...style, shadow: { enabled: true, ...shadow } });
}

test('scales a soft shadow with the canvas', () => {
  expect(getSoftShadowFilter(shade({ color: '#0A0B0C80' }), 800)).toBe(
    'drop-shadow(0px 10px 20px rgba(10, 11, 12, 0.25098039215686274))',
  );
  expect(getSoftShadowFilter(shade({ enabled: false }), 800)).toBeUndefined();
  expect(getSoftShadowFilter(shade({ type: 'long' }), 800)).toBeUndefined();
});

test.each([
  [{ angle: 0, length: 50 }, {}, 100, 2.56],
  [{ angle: 0, length: 10 }, {}, 25, 2.048],
  [{ angle: 180, length: 50 }, { iconOffset: { x: 25, y: 0 } }, 100, -3.84],
])('draws the long shadow %j behind an icon with the style %j', (shadow, style, count, step) => {
  const copies = getLongShadowCopies(shade({ type: 'long', ...shadow }, style), 1024);
  expect(copies).toHaveLength(count);
  expect(copies[0]?.x).toBeCloseTo(step);
  expect(copies[0]?.y).toBeCloseTo(0);
  expect(copies.at(-1)).toMatchObject({ rgb: '0, 0, 0', alpha: 0 });
});

test('stacks layers, shadow and icon, and clips the icon with the last clipping layer outermost', () => {
  const options = shade(
    { type: 'long' },
    { backgroundLayers: [{ clipIcon: true }, { id: 'hidden', visible: false }, { id: 'top', clipIcon: true }] },
  );
  const { elements } = createIconScene(options, 1024, null);
  expect(elements.map(({ style }) => style.zIndex)).toEqual([0, 1, 2, 202]);
  expect(elements.at(-1)?.style.clipPath).toBe('url(#clip-transform-1)');
  expect(elements.at(-1)?.children[0]?.style.clipPath).toBe('url(#clip-transform-0)');
});

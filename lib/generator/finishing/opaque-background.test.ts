import { expect, it } from 'vitest';
import {
  type BackgroundLayer,
  createDefaultBackgroundLayer,
  createDefaultProcessingOptions,
} from '../processing-options';
import { normalizeProcessingOptionsForPreset } from './opaque-background';

const WHITE = { id: 'preset-opaque-background', color: '#FFFFFFFF' };

function layer(fields: Partial<BackgroundLayer>): BackgroundLayer {
  return { ...createDefaultBackgroundLayer('added'), ...fields };
}

const clear = createDefaultBackgroundLayer();
const stops = (...colors: string[]) => colors.map((color, index) => ({ id: `${index}`, color, position: index * 100 }));

it.each<[string, BackgroundLayer[], Partial<BackgroundLayer>[]]>([
  ['a transparent default layer on its own', [clear], [WHITE]],
  ['a transparent default under a colour', [clear, layer({ color: '#FF000001' })], [WHITE, { id: 'added' }]],
  ['a hidden default under a colour', [{ ...clear, visible: false }, layer({ color: '#FF0000FF' })], [WHITE, {}]],
  ['a default with a margin', [{ ...clear, margin: 5 }, layer({ color: '#FF0000FF' })], [{ id: 'default' }, {}]],
  [
    'a half-transparent gradient',
    [layer({ type: 'linear-gradient', stops: stops('#00000000', '#FFFFFFFF') })],
    [{ id: 'added' }],
  ],
  ['a transparent gradient', [layer({ type: 'linear-gradient', stops: stops('#12345600') })], [WHITE]],
  ['a hidden colour', [layer({ color: '#123456FF', visible: false })], [{ ...WHITE, color: '#123456FF' }]],
  ['a hidden colour behind a transparent layer', [layer({ color: '#123456FF', visible: false }), clear], [WHITE]],
])('puts an opaque background behind %s', (_, backgroundLayers, expected) => {
  const options = { ...createDefaultProcessingOptions(), backgroundLayers };
  const { backgroundLayers: layers } = normalizeProcessingOptionsForPreset('ios', options);
  expect(layers).toMatchObject(expected);
  expect(normalizeProcessingOptionsForPreset('web', options)).toBe(options);
});

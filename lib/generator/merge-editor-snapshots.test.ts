import { expect, test } from 'vitest';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { mergeEditorSnapshots } from './merge-editor-snapshots';
import { createDefaultBackgroundLayer, createDefaultProcessingOptions } from './processing-options';

interface Work extends Partial<Omit<DesktopEditorSnapshot, 'processingOptions'>> {
  readonly style?: Partial<DesktopEditorSnapshot['processingOptions']>;
  readonly layers?: readonly string[];
}

const snapshot = ({ style, layers = ['a', 'b'], ...fields }: Work): DesktopEditorSnapshot => ({
  processingOptions: {
    ...createDefaultProcessingOptions(),
    backgroundLayers: layers.map(createDefaultBackgroundLayer),
    ...style,
  },
  selectedPresets: ['ios'],
  selectedSizes: {},
  customSizes: {},
  currentSourceImageUrl: 'a.png',
  currentSourceImageId: 'a',
  currentAiImageId: null,
  ...fields,
});
const size = (name: string, width = 16) => ({ name, width, height: width });
const shadow = (fields: object) => ({ shadow: { ...createDefaultProcessingOptions().shadow, ...fields } });
const isWeb = { selectedPresets: ['ios', 'web'] };
const isMac = { selectedPresets: ['ios', 'macos'] };
const imageB = { currentSourceImageUrl: 'b.png', currentSourceImageId: 'b' };
const imageC = { currentSourceImageUrl: 'c.png', currentSourceImageId: null, currentAiImageId: 'c' };

test.each<[string, { base?: Work; user: Work; agent: Work; both: Work }]>([
  [
    'two fields of the shadow',
    {
      user: { style: shadow({ enabled: true }) },
      agent: { style: shadow({ blur: 3 }) },
      both: { style: shadow({ enabled: true, blur: 3 }) },
    },
  ],
  [
    'the same field',
    { user: { style: { iconScale: 50 } }, agent: { style: { iconScale: 60 } }, both: { style: { iconScale: 60 } } },
  ],
  ['the selected platforms', { user: isWeb, agent: isMac, both: { selectedPresets: ['ios', 'macos', 'web'] } }],
  [
    'the selected platforms, when one is removed and another added',
    { user: { selectedPresets: [] }, agent: isMac, both: { selectedPresets: ['macos'] } },
  ],
  [
    'the layers, when some are moved and one is added on top',
    { user: { layers: ['b', 'a'] }, agent: { layers: ['a', 'b', 'c'] }, both: { layers: ['b', 'a', 'c'] } },
  ],
  [
    'the layers, when one is added and another deleted',
    { user: { layers: ['a', 'x', 'b'] }, agent: { layers: ['b'] }, both: { layers: ['x', 'b'] } },
  ],
  [
    'the custom sizes of a platform that had none',
    {
      user: { customSizes: { web: [size('1')] } },
      agent: { customSizes: { web: [size('2')], ios: [size('3')] } },
      both: { customSizes: { web: [size('2'), size('1')], ios: [size('3')] } },
    },
  ],
  [
    'the selected sizes, when merging them would leave none',
    {
      base: { selectedSizes: { ios: ['1', '2'] } },
      user: { selectedSizes: { ios: ['1'] } },
      agent: { selectedSizes: { ios: ['2'] } },
      both: { selectedSizes: { ios: ['2'] } },
    },
  ],
  ['the open image', { user: imageB, agent: imageC, both: imageC }],
])("merges the user's and the agent's changes to %s", (_, { base = {}, user, agent, both }) => {
  expect(mergeEditorSnapshots(snapshot(base), snapshot(user), snapshot(agent))).toEqual(snapshot(both));
});

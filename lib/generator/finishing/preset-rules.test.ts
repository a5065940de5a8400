import { expect, it } from 'vitest';
import { getAllPresets } from '../presets';
import { shouldForceOpaqueRgbPng } from './preset-rules';

it('removes the alpha channel from icons for iPhone and iPad, and from no others', () => {
  const flattened = getAllPresets().flatMap(({ name, sizes }) => {
    const count = sizes.filter((size) => shouldForceOpaqueRgbPng(name, size.name)).length;
    return count ? [[name, count]] : [];
  });
  expect(Object.fromEntries(flattened)).toEqual({
    ios: 15,
    ionic: 15,
    expo: 1,
    flutter: 15,
    'react-native': 9,
    'kotlin-compose': 15,
    xamarin: 15,
    unity: 11,
    unreal: 11,
  });
});

it.each([
  ['ios', 'My.xcassets/AppIcon.appiconset/a.png', false],
  ['ios', 'MyAssets.xcassets/AppIcon.appiconset/a.png', false],
  ['react-native', 'ios/My App/Images.xcassets/AppIcon.appiconset/a.png', true],
  ['expo', 'assets/images/adaptive-icon.png', false],
  ['toString', 'assets/images/icon.png', false],
])('decides for the preset %s whether to remove the alpha channel from %s: %s', (preset, path, expected) => {
  expect(shouldForceOpaqueRgbPng(preset, path)).toBe(expected);
});

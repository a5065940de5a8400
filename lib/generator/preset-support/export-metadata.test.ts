import { expect, it } from 'vitest';
import {
  applyExportPathOptions,
  getReactNativeIosAppIconBasePath,
  isOutputPath,
  isSingleFolderName,
} from './export-metadata';

const path = `${getReactNativeIosAppIconBasePath()}/Contents.json`;

it.each([
  [{ reactNativeIosAppName: '  MyApp ' }, 'ios/MyApp/Images.xcassets/AppIcon.appiconset/Contents.json'],
  [{ reactNativeIosAppName: "$&$'" }, "ios/$&$'/Images.xcassets/AppIcon.appiconset/Contents.json"],
  [{ reactNativeIosAppName: '  ' }, path],
  [{}, path],
  [undefined, path],
])('with the options %o, the exported path is %s', (options, expected) => {
  expect(applyExportPathOptions(path, options)).toBe(expected);
});

it.each([
  ['MyApp', true],
  ['My.App..2', true],
  ['My/App', false],
  ['My\\App', false],
  [' .. ', false],
  ['.', false],
  ['My\nApp', false],
  ['ü'.repeat(127), true],
  ['ü'.repeat(128), false],
])('tells whether %j can be the name of a folder: %s', (name, expected) => {
  expect(isSingleFolderName(name)).toBe(expected);
});

it.each([
  ['icon-64x64', true],
  ['store/banner..2.png', true],
  ['store\\banner', true],
  ['', false],
  ['../icon', false],
  ['store/ .. /icon', false],
  ['store\\..\\icon', false],
  ['/icon', false],
  ['C:icon', false],
  ['a//b', false],
  ['a\0', false],
])('tells whether %j can be the name of a custom size: %s', (path, expected) => {
  expect(isOutputPath(path)).toBe(expected);
});

import { expect, it } from 'vitest';
import { applyExportPathOptions, getReactNativeIosAppIconBasePath, isSingleFolderName } from './export-metadata';

const path = `${getReactNativeIosAppIconBasePath()}/Contents.json`;

it.each([
  [{ reactNativeIosAppName: '  MyApp ' }, 'ios/MyApp/Images.xcassets/AppIcon.appiconset/Contents.json'],
  [{ reactNativeIosAppName: "$&$'" }, "ios/$&$'/Images.xcassets/AppIcon.appiconset/Contents.json"],
  [{ reactNativeIosAppName: '  ' }, path],
  [{}, path],
  [undefined, path],
])('puts the app name of %o into the path', (options, expected) => {
  expect(applyExportPathOptions(path, options)).toBe(expected);
});

it.each([
  ['MyApp', true],
  ['My.App..2', true],
  ['My/App', false],
  ['My\\App', false],
  [' .. ', false],
  ['.', false],
])('takes %j as one folder: %s', (name, expected) => {
  expect(isSingleFolderName(name)).toBe(expected);
});

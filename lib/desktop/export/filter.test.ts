import { expect, test } from 'vitest';
import { createDesktopExportFilteringSummary, filterDesktopExportPath } from './filter';
import type { DesktopExportFilterContext } from './types';

const context: DesktopExportFilterContext = {
  outputDirectory: '/home/ada/app',
  detections: [
    {
      preset: 'macos',
      projectRoot: true,
      allowedRootFolders: ['Assets.xcassets', 'Resources'],
      skippedRootFolders: [],
      pathRewrites: {
        'Assets.xcassets': 'App/Images.xcassets',
        'Assets.xcassets/AppIcon.appiconset': 'App/Images.xcassets/Main.appiconset',
        Resources: '',
        'Resources/AppIcon.icns': 'Main.icns',
      },
    },
    {
      preset: 'flutter',
      projectRoot: true,
      allowedRootFolders: ['android'],
      skippedRootFolders: ['linux', 'snap'],
      pathRewrites: {},
    },
    { preset: 'web', projectRoot: true, allowedRootFolders: [], skippedRootFolders: ['icons'] },
  ],
};

test.each([
  ['macos', 'Assets.xcassets/AppIcon.appiconset/a.png', 'App/Images.xcassets/Main.appiconset/a.png', null],
  ['macos', 'Assets.xcassets\\Contents.json', 'App/Images.xcassets/Contents.json', null],
  ['macos', 'Assets.xcassets2\\a.png', 'Assets.xcassets2\\a.png', null],
  ['macos', 'Resources/AppIcon.icns', 'Main.icns', null],
  ['macos', 'Resources/other.icns', 'other.icns', null],
  ['flutter', 'android/app/icon.png', 'android/app/icon.png', null],
  ['flutter', 'android/ snap \\icon.png', 'android/ snap \\icon.png', 'snap'],
  ['flutter', 'linux/snap/icon.png', 'linux/snap/icon.png', 'linux'],
  ['web', 'icons/a.png', 'icons/a.png', 'icons'],
  ['web', 'a/icons/a.png', 'a/icons/a.png', null],
  ['ios', 'snap/a.png', 'snap/a.png', null],
])('for the preset %s, %s becomes %s (missing folder: %s)', (preset, path, relativePath, skippedRootFolder) => {
  expect(filterDesktopExportPath(context, preset, path)).toEqual({
    shouldInclude: skippedRootFolder === null,
    relativePath,
    rootFolder: relativePath.split(/[/\\]/)[0],
    skippedRootFolder,
  });
});

test('without a context, paths are kept unchanged', () => {
  expect(filterDesktopExportPath(null, 'ios', ' / ')).toEqual({
    shouldInclude: true,
    relativePath: ' / ',
    rootFolder: null,
    skippedRootFolder: null,
  });
});

test('the summary counts by preset and folder, in alphabetical order', () => {
  const skip = (preset: string, rootFolder: string) => ({ preset, rootFolder, relativePath: `${rootFolder}/a.png` });
  const skipped = [skip('react-native', 'ios'), skip('ionic', 'ios'), skip('ionic', 'android'), skip('ionic', 'ios')];
  const summary = createDesktopExportFilteringSummary(context.detections, skipped);
  expect(summary.skippedFiles).toEqual(skipped);
  expect(summary.projectDetection).toEqual(context.detections);
  expect(summary.skippedPlatformFolders).toEqual([
    { preset: 'ionic', rootFolder: 'android', files: 1 },
    { preset: 'ionic', rootFolder: 'ios', files: 2 },
    { preset: 'react-native', rootFolder: 'ios', files: 1 },
  ]);
});

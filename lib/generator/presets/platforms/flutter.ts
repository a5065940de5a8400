import {
  buildAndroidLegacySizes,
  buildIosAppIconSizes,
  buildLinuxDesktopIconSizes,
  buildMacOSAppIconSizes,
} from '../../preset-support/resources';
import { createIcoBundleOnlySizes, ICO_SIZES } from '../bundle-sizes';
import type { Platform } from '../platform';
import { squareSize } from '../square-sizes';

const RESOURCES = 'android/app/src/main/res';
const IOS_ICON_SET = 'ios/Runner/Assets.xcassets/AppIcon.appiconset';
const MAC_ICON_SET = 'macos/Runner/Assets.xcassets/AppIcon.appiconset';

export const flutter: Platform = {
  name: 'Flutter',
  icon: 'devicon:flutter',
  output: 'whole',
  isOpaque: true,
  adaptiveIcon: { folder: RESOURCES },
  appIconSets: { ios: IOS_ICON_SET, mac: MAC_ICON_SET },
  notes: [
    {
      name: 'linux/share/applications/app_icon.desktop',
      lines: [
        '[Desktop Entry]',
        'Type=Application',
        'Name=Your Flutter App',
        'Comment=Replace Name, Comment, Exec, and Icon with your Flutter Linux APPLICATION_ID values.',
        'Exec=your_flutter_binary',
        'Icon=app_icon',
        'Terminal=false',
        'Categories=Utility;',
      ],
      iconName: 'app_icon',
    },
  ],
  project: {
    folders: ['android', 'ios', 'macos', 'linux', 'windows', 'snap'],
    markers: [
      {
        text: {
          file: 'pubspec.yaml',
          pattern: /^[ \t]*(?:(?:flutter|uses-material-design)\s*:|sdk\s*:\s*flutter\s*$)/m,
        },
      },
    ],
  },
  libraryMarker: { text: { file: 'pubspec.yaml', pattern: /^[ \t]+plugin\s*:/m } },
  systems: {
    Android: ['android/'],
    iOS: ['ios/'],
    macOS: ['macos/'],
    Linux: ['linux/', 'snap/'],
    Windows: ['windows/'],
  },
  preset: {
    name: 'flutter',
    description: 'Flutter project icons for Android, iOS, macOS, Linux, and Windows',
    sizes: [
      ...buildAndroidLegacySizes(RESOURCES),
      squareSize(512, 'android/playstore.png'),
      ...buildIosAppIconSizes(IOS_ICON_SET),
      ...buildMacOSAppIconSizes(MAC_ICON_SET),
      ...buildLinuxDesktopIconSizes('linux/share/icons'),
      squareSize(256, 'snap/gui/app_icon.png'),
      ...createIcoBundleOnlySizes('windows/runner/resources/__bundle__'),
      squareSize(256, 'windows/runner/resources/app_icon.png'),
    ],
    bundledOutputs: [{ format: 'ico', filename: 'windows/runner/resources/app_icon.ico', includeSizes: ICO_SIZES }],
  },
};

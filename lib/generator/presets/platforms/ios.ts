import { APPLE_ICONS, buildIosAppIconSizes, NATIVE_IOS_APP_ICON_BASE_PATH } from '../../preset-support/resources';
import type { Platform } from '../platform';

export const ios: Platform = {
  name: 'iOS',
  icon: 'simple-icons:apple',
  output: 'whole',
  isOpaque: true,
  appIconSets: { ios: NATIVE_IOS_APP_ICON_BASE_PATH },
  opaqueFiles: APPLE_ICONS,
  project: { folders: ['Assets.xcassets'], markers: 'xcode' },
  // Apps without an Xcode project of their own: NativeScript apps and Swift packages.
  markers: [
    {
      paths: ['build.xcconfig'],
      text: { file: 'Package.swift', pattern: /\.iOSApplication\(.{0,999}\bappIcon:\s*\.asset\("AppIcon"\)/s },
    },
  ],
  preset: {
    name: 'ios',
    description: 'Native iOS Xcode AppIcon.appiconset replacement with generated Contents.json',
    sizes: buildIosAppIconSizes(NATIVE_IOS_APP_ICON_BASE_PATH),
  },
};

import {
  buildMacOSAppIconSizes,
  NATIVE_MACOS_APP_ICON_BASE_PATH,
  NATIVE_MACOS_ICNS_BUNDLE_BASE_PATH,
  NATIVE_MACOS_ICNS_FILENAME,
  NATIVE_MACOS_RESOURCES_BASE_PATH,
} from '../../preset-support/resources';
import { createIcnsBundleOnlySizes } from '../bundle-sizes';
import type { Platform } from '../platform';

export const macos: Platform = {
  name: 'macOS',
  icon: 'simple-icons:apple',
  output: 'whole',
  isOpaque: false,
  appIconSets: { mac: NATIVE_MACOS_APP_ICON_BASE_PATH },
  dockIcons: 'all',
  project: { folders: ['Assets.xcassets', NATIVE_MACOS_RESOURCES_BASE_PATH], markers: 'xcode' },
  preset: {
    name: 'macos',
    description: 'Native macOS Xcode AppIcon.appiconset plus Resources/AppIcon.icns',
    sizes: [
      ...buildMacOSAppIconSizes(NATIVE_MACOS_APP_ICON_BASE_PATH),
      ...createIcnsBundleOnlySizes(NATIVE_MACOS_ICNS_BUNDLE_BASE_PATH),
    ],
    bundledOutputs: [{ format: 'icns', filename: NATIVE_MACOS_ICNS_FILENAME }],
  },
};

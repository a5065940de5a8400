import {
  buildAndroidLegacySizes,
  buildIosAppIconSizes,
  buildMacOSAppIconSizes,
  NATIVE_IOS_APP_ICON_BASE_PATH,
  NATIVE_MACOS_APP_ICON_BASE_PATH,
  NATIVE_MACOS_ICNS_BUNDLE_BASE_PATH,
  NATIVE_MACOS_ICNS_FILENAME,
} from '../../preset-support/resources';
import { createIcnsBundleOnlySizes } from '../bundle-sizes';
import { squareSize, squareSizes } from '../square-sizes';
import type { PlatformPreset } from '../types';

export const android: PlatformPreset = {
  name: 'android',
  description: 'Android project resources (legacy mipmap + adaptive icon companions)',
  sizes: [...buildAndroidLegacySizes('android/app/src/main/res'), squareSize(512, 'android/playstore.png')],
};

export const ios: PlatformPreset = {
  name: 'ios',
  description: 'Native iOS Xcode AppIcon.appiconset replacement with generated Contents.json',
  sizes: buildIosAppIconSizes(NATIVE_IOS_APP_ICON_BASE_PATH),
};

export const macos: PlatformPreset = {
  name: 'macos',
  description: 'Native macOS Xcode AppIcon.appiconset plus Resources/AppIcon.icns',
  sizes: [
    ...buildMacOSAppIconSizes(NATIVE_MACOS_APP_ICON_BASE_PATH),
    ...createIcnsBundleOnlySizes(NATIVE_MACOS_ICNS_BUNDLE_BASE_PATH),
  ],
  bundledOutputs: [{ format: 'icns', filename: NATIVE_MACOS_ICNS_FILENAME }],
};

export const windows: PlatformPreset = {
  name: 'windows',
  description: 'Generic Windows app icons (.ico format)',
  sizes: squareSizes([16, 20, 24, 28, 30, 32, 40, 48, 60, 64, 72, 128, 256], (size) => `icon-${size}.png`),
  bundledOutputs: [{ format: 'ico', filename: 'icon.ico' }],
};

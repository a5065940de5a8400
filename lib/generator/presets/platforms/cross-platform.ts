import { getReactNativeIosAppIconBasePath } from '../../preset-support/export-metadata';
import {
  buildAndroidLegacySizes,
  buildExpoIconSizes,
  buildIosAppIconSizes,
  buildLinuxDesktopIconSizes,
  buildMacOSAppIconSizes,
  buildReactNativeAndroidSizes,
  buildReactNativeIosAppIconSizes,
} from '../../preset-support/resources';
import { createIcoBundleOnlySizes, ICO_SIZES } from '../bundle-sizes';
import { squareSize } from '../square-sizes';
import type { PlatformPreset } from '../types';

export const ionic: PlatformPreset = {
  name: 'ionic',
  description: 'Ionic / Capacitor mobile project icons (android/app + ios/App/App resources)',
  sizes: [
    ...buildAndroidLegacySizes('android/app/src/main/res'),
    ...buildIosAppIconSizes('ios/App/App/Assets.xcassets/AppIcon.appiconset'),
  ],
};

export const expo: PlatformPreset = {
  name: 'expo',
  description: 'Expo app icon source assets for app config and Android adaptive icons',
  sizes: buildExpoIconSizes('assets/images'),
};

export const flutter: PlatformPreset = {
  name: 'flutter',
  description: 'Flutter project icons for Android, iOS, macOS, Linux, and Windows',
  sizes: [
    ...buildAndroidLegacySizes('android/app/src/main/res'),
    squareSize(512, 'android/playstore.png'),
    ...buildIosAppIconSizes('ios/Runner/Assets.xcassets/AppIcon.appiconset'),
    ...buildMacOSAppIconSizes('macos/Runner/Assets.xcassets/AppIcon.appiconset'),
    ...buildLinuxDesktopIconSizes('linux/share/icons'),
    squareSize(256, 'snap/gui/app_icon.png'),
    ...createIcoBundleOnlySizes('windows/runner/resources/__bundle__'),
    squareSize(256, 'windows/runner/resources/app_icon.png'),
  ],
  bundledOutputs: [{ format: 'ico', filename: 'windows/runner/resources/app_icon.ico', includeSizes: ICO_SIZES }],
};

export const reactNative: PlatformPreset = {
  name: 'react-native',
  description: 'React Native project icons (android/app + ios/<AppName>/Images.xcassets)',
  sizes: [
    ...buildReactNativeAndroidSizes('android/app/src/main/res'),
    ...buildReactNativeIosAppIconSizes(getReactNativeIosAppIconBasePath()),
  ],
};

export const kotlinCompose: PlatformPreset = {
  name: 'kotlin-compose',
  description: 'Kotlin Compose Multiplatform icons (androidApp + iosApp asset catalog)',
  sizes: [
    ...buildAndroidLegacySizes('androidApp/src/androidMain/res', 'ic_launcher.webp', 'webp'),
    ...buildIosAppIconSizes('iosApp/iosApp/Assets.xcassets/AppIcon.appiconset'),
  ],
};

export const xamarin: PlatformPreset = {
  name: 'xamarin',
  description: 'Xamarin common app icon layout (Android/Resources + iOS asset catalog)',
  sizes: [
    ...buildAndroidLegacySizes('Android/Resources'),
    ...buildIosAppIconSizes('iOS/Assets.xcassets/AppIcon.appiconset'),
  ],
};

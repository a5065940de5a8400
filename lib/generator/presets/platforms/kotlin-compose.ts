import { buildAndroidLegacySizes, buildIosAppIconSizes, GRADLE_BUILD } from '../../preset-support/resources';
import type { Platform } from '../platform';

const ANDROID_APP = 'androidApp/src/androidMain';
const RESOURCES = `${ANDROID_APP}/res`;
const ICON_SET = 'iosApp/iosApp/Assets.xcassets/AppIcon.appiconset';

export const kotlinCompose: Platform = {
  name: 'Kotlin Compose',
  icon: 'simple-icons:kotlin',
  output: 'whole',
  isOpaque: true,
  adaptiveIcon: { folder: RESOURCES, format: 'webp' },
  appIconSets: { ios: ICON_SET },
  project: {
    folders: ['androidApp', 'iosApp'],
    // Any Android app counts, because Android Studio's own template also uses Kotlin and Compose.
    markers: [GRADLE_BUILD, { paths: ['androidApp/', 'iosApp/', 'composeApp/'], androidApp: true }],
    androidApp: ANDROID_APP,
  },
  preset: {
    name: 'kotlin-compose',
    description: 'Kotlin Compose Multiplatform icons (androidApp + iosApp asset catalog)',
    sizes: [...buildAndroidLegacySizes(RESOURCES, 'ic_launcher.webp', 'webp'), ...buildIosAppIconSizes(ICON_SET)],
  },
};

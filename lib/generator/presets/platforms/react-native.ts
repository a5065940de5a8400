import { getReactNativeIosAppIconBasePath } from '../../preset-support/export-metadata';
import {
  APPLE_ICONS,
  buildReactNativeAndroidSizes,
  buildReactNativeIosAppIconSizes,
} from '../../preset-support/resources';
import type { Platform } from '../platform';

const RESOURCES = 'android/app/src/main/res';
const ICON_SET = getReactNativeIosAppIconBasePath();

export const reactNative: Platform = {
  name: 'React Native',
  icon: 'devicon:react',
  output: 'whole',
  isOpaque: true,
  adaptiveIcon: { folder: RESOURCES },
  appIconSets: { iphone: ICON_SET },
  opaqueFiles: APPLE_ICONS,
  project: { folders: ['android', 'ios'], markers: [{ packages: ['react-native'] }] },
  libraryMarker: { paths: ['android/src/'] },
  preset: {
    name: 'react-native',
    description: 'React Native project icons (android/app + ios/<AppName>/Images.xcassets)',
    sizes: [...buildReactNativeAndroidSizes(RESOURCES), ...buildReactNativeIosAppIconSizes(ICON_SET)],
  },
};

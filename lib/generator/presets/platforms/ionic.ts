import { buildAndroidLegacySizes, buildIosAppIconSizes } from '../../preset-support/resources';
import type { Platform } from '../platform';

const RESOURCES = 'android/app/src/main/res';
const ICON_SET = 'ios/App/App/Assets.xcassets/AppIcon.appiconset';

export const ionic: Platform = {
  name: 'Ionic',
  icon: 'simple-icons:ionic',
  output: 'whole',
  isOpaque: true,
  adaptiveIcon: { folder: RESOURCES },
  appIconSets: { ios: ICON_SET },
  project: {
    folders: ['android', 'ios'],
    markers: [
      {
        paths: ['capacitor.config.ts', 'capacitor.config.js', 'capacitor.config.json', 'ionic.config.json'],
        packages: ['@capacitor/core', '@ionic/angular', '@ionic/react', '@ionic/vue'],
      },
    ],
  },
  libraryMarker: { paths: ['android/src/'] },
  preset: {
    name: 'ionic',
    description: 'Ionic / Capacitor mobile project icons (android/app + ios/App/App resources)',
    sizes: [...buildAndroidLegacySizes(RESOURCES), ...buildIosAppIconSizes(ICON_SET)],
  },
};

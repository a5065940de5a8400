import { buildAndroidLegacySizes, buildIosAppIconSizes } from '../../preset-support/resources';
import type { Platform } from '../platform';

const RESOURCES = 'Android/Resources';
const ICON_SET = 'iOS/Assets.xcassets/AppIcon.appiconset';

export const xamarin: Platform = {
  name: 'Xamarin',
  icon: 'simple-icons:xamarin',
  output: 'once',
  isOpaque: true,
  adaptiveIcon: { folder: RESOURCES },
  appIconSets: { ios: ICON_SET },
  markers: [{ paths: [`${RESOURCES}/values/`, 'iOS/Info.plist'] }],
  preset: {
    name: 'xamarin',
    description: 'Xamarin common app icon layout (Android/Resources + iOS asset catalog)',
    sizes: [...buildAndroidLegacySizes(RESOURCES), ...buildIosAppIconSizes(ICON_SET)],
  },
};

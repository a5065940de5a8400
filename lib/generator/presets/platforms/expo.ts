import { buildExpoIconSizes } from '../../preset-support/resources';
import type { Platform } from '../platform';

export const expo: Platform = {
  name: 'Expo',
  icon: 'simple-icons:expo',
  output: 'whole',
  isOpaque: true,
  opaqueFiles: /^assets\/images\/icon\.png$/,
  specialFiles: 'expo',
  markers: [{ paths: ['app.json', 'app.config.ts', 'app.config.js'], packages: ['expo'] }],
  libraryMarker: { paths: ['expo-module.config.json'] },
  contents: '4 assets',
  preset: {
    name: 'expo',
    description: 'Expo app icon source assets for app config and Android adaptive icons',
    sizes: buildExpoIconSizes('assets/images'),
  },
};

import { buildAndroidLegacySizes, GRADLE_BUILD } from '../../preset-support/resources';
import type { Platform } from '../platform';
import { squareSize } from '../square-sizes';

const APP = 'android/app/src/main';
const RESOURCES = `${APP}/res`;

export const android: Platform = {
  name: 'Android',
  icon: 'devicon:android',
  output: 'whole',
  isOpaque: true,
  adaptiveIcon: { folder: RESOURCES },
  project: {
    folders: ['android'],
    markers: [{ paths: [...GRADLE_BUILD.paths, 'app.gradle'] }, { androidApp: true }], // "app.gradle" is for NativeScript
    partFolder: 'android',
    androidApp: APP,
  },
  preset: {
    name: 'android',
    description: 'Android project resources (legacy mipmap + adaptive icon companions)',
    sizes: [...buildAndroidLegacySizes(RESOURCES), squareSize(512, 'android/playstore.png')],
  },
};

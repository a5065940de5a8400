import { buildAndroidLegacySizes, GRADLE_BUILD } from '../../preset-support/resources';
import type { Platform } from '../platform';
import { squareSize } from '../square-sizes';

const RESOURCES = 'android/app/src/main/res';

export const android: Platform = {
  name: 'Android',
  icon: 'devicon:android',
  output: 'whole',
  isOpaque: true,
  adaptiveIcon: { folder: RESOURCES },
  project: { folders: ['android'], signs: [GRADLE_BUILD, { paths: ['app/src/main/'] }], partFolder: 'android' },
  preset: {
    name: 'android',
    description: 'Android project resources (legacy mipmap + adaptive icon companions)',
    sizes: [...buildAndroidLegacySizes(RESOURCES), squareSize(512, 'android/playstore.png')],
  },
};

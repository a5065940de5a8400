import { createDesktopBundleOnlySizes, createSingleDesktopPngSize, ICO_SIZES } from '../bundle-sizes';
import type { Platform } from '../platform';

export const qt: Platform = {
  name: 'Qt',
  icon: 'simple-icons:qt',
  output: 'free',
  isOpaque: false,
  notes: [{ name: 'resources/app.rc', lines: ['IDI_ICON1 ICON DISCARDABLE "app.ico"'], iconName: 'app.ico' }],
  preset: {
    name: 'qt',
    description: 'Qt desktop resources with PNG source plus .ico/.icns bundles',
    sizes: [
      ...createSingleDesktopPngSize('resources/icon.png'),
      ...createDesktopBundleOnlySizes('resources/__bundle__'),
    ],
    bundledOutputs: [
      { format: 'ico', filename: 'resources/app.ico', includeSizes: ICO_SIZES },
      { format: 'icns', filename: 'resources/app.icns' },
    ],
  },
};

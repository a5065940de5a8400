import { createDesktopBundleOnlySizes, createSingleDesktopPngSize, ICO_SIZES } from '../bundle-sizes';
import type { Platform } from '../platform';

export const java: Platform = {
  name: 'Java Packaging',
  icon: 'devicon:java',
  output: 'free',
  isOpaque: false,
  preset: {
    name: 'java',
    description: 'Java desktop packaging icons for jpackage-style builds',
    sizes: [
      ...createSingleDesktopPngSize('packaging/icon.png'),
      ...createDesktopBundleOnlySizes('packaging/__bundle__'),
    ],
    bundledOutputs: [
      { format: 'ico', filename: 'packaging/icon.ico', includeSizes: ICO_SIZES },
      { format: 'icns', filename: 'packaging/icon.icns' },
    ],
  },
};

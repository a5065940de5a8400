import { ICO_SIZES } from '../bundle-sizes';
import type { Platform } from '../platform';
import { squareSizes } from '../square-sizes';

export const electron: Platform = {
  name: 'Electron',
  icon: 'simple-icons:electron',
  output: 'free',
  isOpaque: false,
  dockIcons: 'in-icns',
  preset: {
    name: 'electron',
    description: 'Electron app icons (cross-platform)',
    sizes: squareSizes([16, 24, 32, 48, 64, 128, 256, 512, 1024], (size) => `icon-${size}.png`),
    bundledOutputs: [
      { format: 'ico', filename: 'icon.ico', includeSizes: ICO_SIZES },
      { format: 'icns', filename: 'icon.icns' },
    ],
  },
};

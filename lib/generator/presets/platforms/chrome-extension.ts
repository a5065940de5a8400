import type { Platform } from '../platform';
import { squareSizes } from '../square-sizes';

export const chromeExtension: Platform = {
  name: 'Chrome Extension',
  icon: 'lucide:puzzle',
  output: 'once',
  isOpaque: false,
  preset: {
    name: 'chrome-extension',
    description: 'Chrome Extension manifest icons (images/icon-*.png)',
    sizes: squareSizes([16, 32, 48, 128], (size) => `images/icon-${size}.png`),
  },
};

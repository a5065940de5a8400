import type { Platform } from '../platform';
import { squareSizes } from '../square-sizes';

const MASKABLE = 'maskable-icon-';

export const pwa: Platform = {
  name: 'PWA',
  icon: 'lucide:chrome',
  output: 'free',
  isOpaque: false,
  maskablePrefix: MASKABLE,
  preset: {
    name: 'pwa',
    description: 'Progressive Web App icons (standard + maskable)',
    sizes: [
      ...squareSizes([48, 72, 96, 128, 144, 152, 192, 384, 512], (size) => `icon-${size}x${size}.png`),
      ...squareSizes([192, 512], (size) => `${MASKABLE}${size}x${size}.png`),
    ],
  },
};

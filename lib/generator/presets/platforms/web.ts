import type { Platform } from '../platform';
import { squareSizes } from '../square-sizes';

export const web: Platform = {
  name: 'Web',
  icon: 'lucide:globe',
  output: 'free',
  isOpaque: false,
  preset: {
    name: 'web',
    description: 'Favicons for websites (multiple resolutions)',
    sizes: squareSizes([16, 32, 48, 64, 96, 120, 128, 180, 256], (size) => `favicon-${size}x${size}.png`),
    bundledOutputs: [{ format: 'ico', filename: 'favicon.ico', includeSizes: [16, 32, 48, 64] }],
  },
};

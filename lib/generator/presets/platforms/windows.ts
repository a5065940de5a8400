import type { Platform } from '../platform';
import { squareSizes } from '../square-sizes';

export const windows: Platform = {
  name: 'Windows',
  icon: 'devicon:windows8',
  output: 'free',
  isOpaque: false,
  preset: {
    name: 'windows',
    description: 'Generic Windows app icons (.ico format)',
    sizes: squareSizes([16, 20, 24, 28, 30, 32, 40, 48, 60, 64, 72, 128, 256], (size) => `icon-${size}.png`),
    bundledOutputs: [{ format: 'ico', filename: 'icon.ico' }],
  },
};

import { squareSize, squareSizes } from '../square-sizes';
import type { PlatformPreset } from '../types';

export const web: PlatformPreset = {
  name: 'web',
  description: 'Favicons for websites (multiple resolutions)',
  sizes: squareSizes([16, 32, 48, 64, 96, 120, 128, 180, 256], (size) => `favicon-${size}x${size}.png`),
  bundledOutputs: [{ format: 'ico', filename: 'favicon.ico', includeSizes: [16, 32, 48, 64] }],
};

export const pwa: PlatformPreset = {
  name: 'pwa',
  description: 'Progressive Web App icons (standard + maskable)',
  sizes: [
    ...squareSizes([48, 72, 96, 128, 144, 152, 192, 384, 512], (size) => `icon-${size}x${size}.png`),
    squareSize(192, 'maskable-icon-192x192.png'),
    squareSize(512, 'maskable-icon-512x512.png'),
  ],
};

export const chromeExtension: PlatformPreset = {
  name: 'chrome-extension',
  description: 'Chrome Extension manifest icons (images/icon-*.png)',
  sizes: squareSizes([16, 32, 48, 128], (size) => `images/icon-${size}.png`),
};

export const lynx: PlatformPreset = {
  name: 'lynx',
  description: 'Lynx web explorer icon assets (packages/web-platform/web-explorer/icons)',
  sizes: squareSizes(
    [72, 96, 128, 144, 152, 192, 384, 512],
    (size) => `packages/web-platform/web-explorer/icons/icon-${size}x${size}.png`,
  ),
};

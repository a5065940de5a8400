import {
  createDesktopBundleOnlySizes,
  createIcoBundleOnlySizes,
  createSingleDesktopPngSize,
  ICO_SIZES,
} from '../bundle-sizes';
import { squareSize, squareSizes } from '../square-sizes';
import type { PlatformPreset, PresetSize } from '../types';

export const electron: PlatformPreset = {
  name: 'electron',
  description: 'Electron app icons (cross-platform)',
  sizes: squareSizes([16, 24, 32, 48, 64, 128, 256, 512, 1024], (size) => `icon-${size}.png`),
  bundledOutputs: [
    { format: 'ico', filename: 'icon.ico', includeSizes: ICO_SIZES },
    { format: 'icns', filename: 'icon.icns' },
  ],
};

const TAURI_ICONS = 'src-tauri/icons';

/** Only what the ICO and ICNS files need beside the icons that are written anyway. */
const tauriBundleSizes: PresetSize[] = [
  squareSize(16, '__bundle__/icon-16.png'),
  squareSize(24, '__bundle__/icon-24.png'),
  squareSize(48, '__bundle__/icon-48.png'),
  squareSize(16, '__bundle__/icon_16x16.png'),
  squareSize(32, '__bundle__/icon_16x16@2x.png'),
  squareSize(64, '__bundle__/icon_32x32@2x.png'),
  squareSize(256, '__bundle__/icon_128x128@2x.png'),
  squareSize(512, '__bundle__/icon_256x256@2x.png'),
  squareSize(1024, '__bundle__/icon_512x512@2x.png'),
].map((size) => ({ ...size, bundleOnly: true }));

export const tauri: PlatformPreset = {
  name: 'tauri',
  description: 'Tauri app icons (production-ready src-tauri/icons replacement)',
  sizes: [
    squareSize(32, `${TAURI_ICONS}/32x32.png`),
    squareSize(64, `${TAURI_ICONS}/64x64.png`),
    squareSize(128, `${TAURI_ICONS}/128x128.png`),
    squareSize(256, `${TAURI_ICONS}/128x128@2x.png`),
    squareSize(256, `${TAURI_ICONS}/256x256.png`),
    squareSize(512, `${TAURI_ICONS}/icon.png`),
    ...squareSizes([30, 44, 71, 89, 107, 142, 150, 284, 310], (size) => `${TAURI_ICONS}/Square${size}x${size}Logo.png`),
    squareSize(50, `${TAURI_ICONS}/StoreLogo.png`),
    ...tauriBundleSizes,
  ],
  bundledOutputs: [
    { format: 'ico', filename: `${TAURI_ICONS}/icon.ico`, includeSizes: [16, 24, 32, 48, 64, 256] },
    { format: 'icns', filename: `${TAURI_ICONS}/icon.icns` },
  ],
};

export const qt: PlatformPreset = {
  name: 'qt',
  description: 'Qt desktop resources with PNG source plus .ico/.icns bundles',
  sizes: [...createSingleDesktopPngSize('resources/icon.png'), ...createDesktopBundleOnlySizes('resources/__bundle__')],
  bundledOutputs: [
    { format: 'ico', filename: 'resources/app.ico', includeSizes: ICO_SIZES },
    { format: 'icns', filename: 'resources/app.icns' },
  ],
};

export const wpf: PlatformPreset = {
  name: 'wpf',
  description: 'WPF application icon bundle with .ico output and high-res PNG companion',
  sizes: [...createSingleDesktopPngSize('Assets/AppIcon-512.png'), ...createIcoBundleOnlySizes('Assets/__bundle__')],
  bundledOutputs: [{ format: 'ico', filename: 'Assets/App.ico', includeSizes: ICO_SIZES }],
};

export const java: PlatformPreset = {
  name: 'java',
  description: 'Java desktop packaging icons for jpackage-style builds',
  sizes: [...createSingleDesktopPngSize('packaging/icon.png'), ...createDesktopBundleOnlySizes('packaging/__bundle__')],
  bundledOutputs: [
    { format: 'ico', filename: 'packaging/icon.ico', includeSizes: ICO_SIZES },
    { format: 'icns', filename: 'packaging/icon.icns' },
  ],
};

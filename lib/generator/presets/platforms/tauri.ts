import type { Platform } from '../platform';
import { squareSize, squareSizes } from '../square-sizes';
import type { PresetSize } from '../types';

const ICONS = 'src-tauri/icons';

/** Images for the ICO and ICNS files, in addition to the icons that are written anyway. */
const bundleSizes: PresetSize[] = [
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

export const tauri: Platform = {
  name: 'Tauri',
  icon: 'simple-icons:tauri',
  output: 'whole',
  isOpaque: false,
  dockIcons: 'in-icns',
  firstIcoSize: 32,
  refusesPalettes: true, // the build fails with "icon is not RGBA"
  project: { folders: ['src-tauri'], markers: [{ paths: ['src-tauri/'] }] },
  preset: {
    name: 'tauri',
    description: 'Tauri app icons (production-ready src-tauri/icons replacement)',
    sizes: [
      squareSize(32, `${ICONS}/32x32.png`),
      squareSize(64, `${ICONS}/64x64.png`),
      squareSize(128, `${ICONS}/128x128.png`),
      squareSize(256, `${ICONS}/128x128@2x.png`),
      squareSize(256, `${ICONS}/256x256.png`),
      squareSize(512, `${ICONS}/icon.png`),
      ...squareSizes([30, 44, 71, 89, 107, 142, 150, 284, 310], (size) => `${ICONS}/Square${size}x${size}Logo.png`),
      squareSize(50, `${ICONS}/StoreLogo.png`),
      ...bundleSizes,
    ],
    bundledOutputs: [
      { format: 'ico', filename: `${ICONS}/icon.ico`, includeSizes: [16, 24, 32, 48, 64, 256] },
      { format: 'icns', filename: `${ICONS}/icon.icns` },
    ],
  },
};

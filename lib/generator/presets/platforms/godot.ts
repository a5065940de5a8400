import { createDesktopBundleOnlySizes, createSingleDesktopPngSize, ICO_SIZES } from '../bundle-sizes';
import type { Platform } from '../platform';

export const godot: Platform = {
  name: 'Godot',
  icon: 'simple-icons:godotengine',
  output: 'whole',
  isOpaque: false,
  specialFiles: 'godot',
  markers: [{ paths: ['project.godot'] }],
  preset: {
    name: 'godot',
    description: 'Godot project icon replacement with desktop bundle overrides',
    sizes: [...createSingleDesktopPngSize('icon.png'), ...createDesktopBundleOnlySizes()],
    bundledOutputs: [
      { format: 'ico', filename: 'icon.ico', includeSizes: ICO_SIZES },
      { format: 'icns', filename: 'icon.icns' },
    ],
  },
};

import { APPLE_ICONS } from '../../preset-support/resources';
import type { Platform } from '../platform';
import { squareSizes } from '../square-sizes';
import type { PresetSize } from '../types';

function unitySizes(folder: string, pixels: readonly number[]): PresetSize[] {
  return squareSizes(pixels, (size) => `Assets/GlimBra/Icons/${folder}/icon-${size}.png`);
}

export const unity: Platform = {
  name: 'Unity',
  icon: 'devicon:unity',
  output: 'whole',
  isOpaque: true,
  opaqueFiles: APPLE_ICONS,
  specialFiles: 'unity',
  markers: [{ paths: ['ProjectSettings/', '../ProjectSettings/'] }], // the export folder can also be the project's "Assets"
  preset: {
    name: 'unity',
    description: 'Unity icon pack with Android/iOS/Desktop assets and auto-apply editor script',
    sizes: [
      ...unitySizes('Standalone', [16, 32, 64, 128, 256, 512]),
      ...unitySizes('Android/Legacy', [36, 48, 72, 96, 144, 192]),
      ...unitySizes('Android/Round', [48, 72, 96, 144, 192]),
      ...unitySizes('iOS/Application', [120, 152, 167, 180]),
      ...unitySizes('iOS/Spotlight', [80, 120]),
      ...unitySizes('iOS/Settings', [58, 87]),
      ...unitySizes('iOS/Notification', [40, 60]),
      ...unitySizes('iOS/Marketing', [1024]),
    ],
  },
};

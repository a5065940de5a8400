import type { Platform } from '../platform';
import { squareSizes } from '../square-sizes';

export const lynx: Platform = {
  name: 'Lynx',
  icon: 'lucide:zap',
  output: 'free',
  isOpaque: false,
  preset: {
    name: 'lynx',
    description: 'Lynx web explorer icon assets (packages/web-platform/web-explorer/icons)',
    sizes: squareSizes(
      [72, 96, 128, 144, 152, 192, 384, 512],
      (size) => `packages/web-platform/web-explorer/icons/icon-${size}x${size}.png`,
    ),
  },
};

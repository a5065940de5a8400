import { buildMiniProgramLogoSizes } from '../../preset-support/resources';
import type { Platform } from '../platform';

export const taro: Platform = {
  name: 'Taro',
  icon: 'lucide:package',
  output: 'free',
  isOpaque: false,
  preset: {
    name: 'taro',
    description: 'Taro common mini-program logo assets (src/assets)',
    sizes: buildMiniProgramLogoSizes('src/assets'),
  },
};

import { buildMiniProgramLogoSizes } from '../../preset-support/resources';
import type { Platform } from '../platform';

export const uniapp: Platform = {
  name: 'uni-app',
  icon: 'lucide:app-window',
  output: 'free',
  isOpaque: false,
  preset: {
    name: 'uniapp',
    description: 'uni-app common mini-program logo assets (src/static)',
    sizes: buildMiniProgramLogoSizes('src/static'),
  },
};

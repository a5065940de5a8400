import { buildMiniProgramLogoSizes } from '../../preset-support/resources';
import type { Platform } from '../platform';

export const miniprogram: Platform = {
  name: 'WeChat Mini Program',
  icon: 'simple-icons:wechat',
  output: 'free',
  isOpaque: false,
  preset: {
    name: 'miniprogram',
    description: 'WeChat Mini Program common logo assets',
    sizes: buildMiniProgramLogoSizes('miniprogram/assets'),
  },
};

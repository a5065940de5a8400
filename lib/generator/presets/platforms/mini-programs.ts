import { buildMiniProgramLogoSizes } from '../../preset-support/resources';
import type { PlatformPreset } from '../types';

export const miniprogram: PlatformPreset = {
  name: 'miniprogram',
  description: 'WeChat Mini Program common logo assets',
  sizes: buildMiniProgramLogoSizes('miniprogram/assets'),
};

export const taro: PlatformPreset = {
  name: 'taro',
  description: 'Taro common mini-program logo assets (src/assets)',
  sizes: buildMiniProgramLogoSizes('src/assets'),
};

export const uniapp: PlatformPreset = {
  name: 'uniapp',
  description: 'uni-app common mini-program logo assets (src/static)',
  sizes: buildMiniProgramLogoSizes('src/static'),
};

import type { PresetSize } from '../../presets/types';

export const miniProgramLogoSizes = [
  { size: 144, filename: 'logo-144x144.png' },
  { size: 180, filename: 'logo-180x180.png' },
] as const;

/** The hicolor theme's folders for application icons. */
export const linuxDesktopIconSpecs = [16, 24, 32, 48, 64, 128, 256, 512].map((size) => ({
  size,
  folder: `${size}x${size}`,
}));

export function buildMiniProgramLogoSizes(basePath: string): PresetSize[] {
  return miniProgramLogoSizes.map(({ size, filename }) => ({
    width: size,
    height: size,
    name: `${basePath}/${filename}`,
  }));
}

export function buildExpoIconSizes(basePath: string): PresetSize[] {
  return [{ width: 1024, height: 1024, name: `${basePath}/icon.png` }];
}

export function buildLinuxDesktopIconSizes(basePath: string, fileName = 'app_icon.png'): PresetSize[] {
  return linuxDesktopIconSpecs.map(({ size, folder }) => ({
    width: size,
    height: size,
    name: `${basePath}/hicolor/${folder}/apps/${fileName}`,
  }));
}

import type { PresetSize } from '../../presets/types';
import type { IconFormat } from '../../processing-options';

/** Launcher icons of an Android project: one folder for each screen density. */
export const androidLegacyIconSpecs = [
  { density: 'mipmap-ldpi', size: 36 },
  { density: 'mipmap-mdpi', size: 48 },
  { density: 'mipmap-hdpi', size: 72 },
  { density: 'mipmap-xhdpi', size: 96 },
  { density: 'mipmap-xxhdpi', size: 144 },
  { density: 'mipmap-xxxhdpi', size: 192 },
] as const;

/** React Native's project template has no ldpi folder. */
export const reactNativeAndroidIconSpecs = androidLegacyIconSpecs.filter(({ density }) => density !== 'mipmap-ldpi');

export function buildAndroidLegacySizes(
  basePath: string,
  fileName = 'ic_launcher.png',
  preferredFormat?: IconFormat,
): PresetSize[] {
  return androidLegacyIconSpecs.map(({ density, size }) => ({
    width: size,
    height: size,
    name: `${basePath}/${density}/${fileName}`,
    ...(preferredFormat && { preferredFormat }),
  }));
}

export function buildReactNativeAndroidSizes(basePath: string): PresetSize[] {
  return reactNativeAndroidIconSpecs.map(({ density, size }) => ({
    width: size,
    height: size,
    name: `${basePath}/${density}/ic_launcher.png`,
  }));
}

import type { ProjectMarker } from '../../presets/platform';
import type { PresetSize } from '../../presets/types';
import type { IconFormat } from '../../processing-options';

/** Pixels per layout unit, by screen density. */
const densities = { ldpi: 0.75, mdpi: 1, hdpi: 1.5, xhdpi: 2, xxhdpi: 3, xxxhdpi: 4 };

/** Launcher icons of an Android project, 48 layout units wide, with one folder per density. */
export const androidLegacyIconSpecs = Object.entries(densities).map(([density, pixels]) => ({
  density: `mipmap-${density}`,
  size: 48 * pixels,
}));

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

export const GRADLE_BUILD = {
  paths: ['settings.gradle.kts', 'settings.gradle', 'build.gradle.kts', 'build.gradle'],
} satisfies ProjectMarker;

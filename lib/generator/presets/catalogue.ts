import { sortPresetNames } from './display-order';
import { expo, flutter, ionic, kotlinCompose, reactNative, xamarin } from './platforms/cross-platform';
import { electron, java, qt, tauri, wpf } from './platforms/desktop';
import { godot, unity, unreal } from './platforms/games';
import { miniprogram, taro, uniapp } from './platforms/mini-programs';
import { android, ios, macos, windows } from './platforms/native';
import { chromeExtension, lynx, pwa, web } from './platforms/web';
import type { PlatformPreset } from './types';

/** Every platform an export can write. Host and pages share these records: treat them as read-only. */
export const presets: Readonly<Record<string, PlatformPreset>> = {
  web,
  pwa,
  android,
  ios,
  macos,
  windows,
  'chrome-extension': chromeExtension,
  qt,
  wpf,
  xamarin,
  electron,
  flutter,
  'kotlin-compose': kotlinCompose,
  ionic,
  expo,
  lynx,
  tauri,
  java,
  'react-native': reactNative,
  unity,
  unreal,
  godot,
  miniprogram,
  taro,
  uniapp,
};

export function getPreset(name: string): PlatformPreset | undefined {
  return Object.hasOwn(presets, name) ? presets[name] : undefined;
}

export function getPresetNames(): string[] {
  return sortPresetNames(Object.keys(presets));
}

export function getAllPresets(): PlatformPreset[] {
  return getPresetNames().flatMap((name) => getPreset(name) ?? []);
}

import { presetDisplayOrder } from './display-order';
import type { Platform } from './platform';
import { platforms } from './platforms';
import type { PlatformPreset } from './types';

const byName: ReadonlyMap<string, Platform> = new Map(platforms.map((platform) => [platform.preset.name, platform]));

export function getPlatform(name: string): Platform | undefined {
  return byName.get(name);
}

/** The first platforms in tables of all platforms, whose order differs from the display order. Newer ones follow. */
const FIRST_IN_TABLES =
  'web pwa android ios macos windows chrome-extension qt wpf xamarin electron flutter kotlin-compose ionic expo lynx tauri java react-native';
const placeInTables = ({ preset }: Platform) =>
  FIRST_IN_TABLES.split(' ').indexOf(preset.name) + 1 || Number.MAX_SAFE_INTEGER;
const inTableOrder = platforms.toSorted((a, b) => placeInTables(a) - placeInTables(b));

/** Builds a table with one value for each platform, keyed by the name of its preset. */
export function mapPlatforms<Value>(read: (platform: Platform) => Value): Readonly<Record<string, Value>> {
  return Object.fromEntries(inTableOrder.map((platform) => [platform.preset.name, read(platform)]));
}

/** All presets by name. The host and pages share these records: treat them as read-only. */
export const presets = mapPlatforms(({ preset }) => preset);

export function getPreset(name: string): PlatformPreset | undefined {
  return getPlatform(name)?.preset;
}

export function getPresetNames(): string[] {
  return [...presetDisplayOrder];
}

export function getAllPresets(): PlatformPreset[] {
  return platforms.map(({ preset }) => preset);
}

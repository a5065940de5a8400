// The names and icons with which pages show the platforms.
import { getPlatform, mapPlatforms, presets } from './catalogue';

/** All platforms that the editor supports. Lists use `presetDisplayOrder` instead of this order. */
export const PLATFORM_ORDER: readonly string[] = Object.keys(presets);

export const PLATFORM_DISPLAY_NAMES = mapPlatforms(({ name }) => name);
export const PLATFORM_ICON_NAMES = mapPlatforms(({ icon }) => icon);

/** Returns the platform's name from `names`, or else in English. Unknown ids are returned unchanged. */
export function getPlatformDisplayName(id: string, names?: Readonly<Record<string, string>> | null): string {
  const platform = getPlatform(id);
  if (!platform) return id;
  const key = id.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());
  return names?.[key] || platform.name;
}

// What the application calls each platform, and the symbol beside its name.
import { getPlatform, presets, tabulatePlatforms } from './catalogue';

/** The platforms that the editor knows. Lists are shown in the order of the preset catalogue, not in this one. */
export const PLATFORM_ORDER: readonly string[] = Object.keys(presets);

export const PLATFORM_DISPLAY_NAMES = tabulatePlatforms(({ name }) => name);
export const PLATFORM_ICON_NAMES = tabulatePlatforms(({ icon }) => icon);

/** The platform's name in the language of `names`, else in English; an unknown id names itself. */
export function getPlatformDisplayName(id: string, names?: Readonly<Record<string, string>> | null): string {
  const platform = getPlatform(id);
  if (!platform) return id;
  const key = id.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());
  return names?.[key] || platform.name;
}

import { platforms } from './platforms';

/** The order in which presets are shown and processed everywhere. */
export const presetDisplayOrder: readonly string[] = platforms.map(({ preset }) => preset.name);

export const presetDisplayOrderMap: ReadonlyMap<string, number> = new Map(
  presetDisplayOrder.map((name, index) => [name, index]),
);

/** Returns a sorted copy. Unknown names come last, in alphabetical order. */
export function sortPresetNames(names: readonly string[]): string[] {
  const rank = (name: string) => presetDisplayOrderMap.get(name) ?? Number.MAX_SAFE_INTEGER;
  return [...names].sort((a, b) => rank(a) - rank(b) || a.localeCompare(b));
}

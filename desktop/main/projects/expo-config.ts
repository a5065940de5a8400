// An Expo app names its icons in its config. The exported icons are written to these paths; a config that needs changes
// is reported to the user.
import { getFileKey, isOutputPath } from '@/lib/generator/preset-support/export-metadata';
import { isRecord } from '@/lib/utils/records';
import { joinNamedPath, type ProjectFolder } from './folder';
import type { ProjectAdaptation } from './project-adaptation';

const CONFIG = 'app.json';
const CONFIGS = ['app.config.ts', 'app.config.js', CONFIG];
/** Exports for several platforms have this file in the folder `expo`. */
const EXAMPLE_CONFIG = /^(expo\/)?app-icon\.config\.example\.json$/;

/** The config key for each exported icon. If several keys name the same file, the first icon is written there. */
const ICONS: readonly (readonly [icon: string, keys: readonly string[]])[] = [
  ['assets/images/icon.png', ['icon']],
  ['assets/images/adaptive-icon.png', ['android', 'adaptiveIcon', 'foregroundImage']],
  ['assets/images/adaptive-icon-background.png', ['android', 'adaptiveIcon', 'backgroundImage']],
  ['assets/images/adaptive-icon-monochrome.png', ['android', 'adaptiveIcon', 'monochromeImage']],
];
/** The number of these icons that a config must name. The last one is optional because only some launchers show it. */
const NEEDED = 3;
/** Keys of icons for which an export has no separate files. */
const FURTHER_ICONS = [
  ['ios', 'icon'],
  ['ios', 'icon', 'light'],
  ['ios', 'icon', 'dark'],
  ['ios', 'icon', 'tinted'],
  ['android', 'icon'],
];
/** Native projects that are generated from the config, with copies of its icons. Builds then use these copies. */
const GENERATED = ['android', 'ios'];
/** Takes precedence over the app's other icons. */
const LAYERED_ICON = /\.icon["']/;

export async function adaptToExpoConfig(project: ProjectFolder, paths: readonly string[]): Promise<ProjectAdaptation> {
  const record = (await project.readJsonRecord(CONFIG)) ?? {};
  const config = record.expo ?? record;
  const moves = placeIcons(config, paths);
  const names = new Map(Array.from(moves, ([icon, place]) => [`./${icon}`, `./${place}`]));
  const examples = paths.filter((path) => EXAMPLE_CONFIG.test(path));
  const places = ICONS.map(([icon]) => moves.get(icon) ?? icon);
  return {
    moves,
    renamed: new Map(examples.map((path) => [path, names])),
    obstacles: await findObstacles(project, config, paths, places),
  };
}

/** Returns the new path of each icon. All paths are different. */
function placeIcons(config: unknown, paths: readonly string[]): ReadonlyMap<string, string> {
  const moves = new Map<string, string>();
  const taken = new Set(paths.filter((path) => !ICONS.some(([icon]) => icon === path)).map(getFileKey));
  const place = (icon: string, path: string) => {
    taken.add(getFileKey(path));
    moves.set(icon, path);
  };
  for (const [icon, keys] of ICONS) {
    const path = findFile(config, keys);
    if (path && /\.png$/i.test(path) && !taken.has(getFileKey(path))) place(icon, path);
  }
  for (const [icon] of ICONS.filter(([name]) => !moves.has(name))) {
    let path = icon;
    for (let count = 2; taken.has(getFileKey(path)); count++) path = icon.replace('.png', `-${count}.png`);
    place(icon, path);
  }
  return moves;
}

async function findObstacles(
  project: ProjectFolder,
  config: unknown,
  paths: readonly string[],
  places: readonly string[],
): Promise<readonly string[]> {
  const texts = await Promise.all(CONFIGS.map((name) => project.readText(name)));
  const present = CONFIGS.filter((_, index) => texts[index] !== null);
  if (present.length === 0) return [];
  const text = texts.join();
  const further = FURTHER_ICONS.map((keys) => findFile(config, keys)).filter((path) => path !== undefined);
  const showsOnlyExportedIcons =
    places.slice(0, NEEDED).every((place) => text.includes(place)) &&
    further.every((path) => places.includes(path)) &&
    !LAYERED_ICON.test(text);
  const isNew = (old: string) => [...places, ...paths].some((path) => path === old || path.startsWith(`${old}/`));
  const others = [findFile(config, ['web', 'favicon']) ?? [], GENERATED].flat().map(async (old) => {
    return !isNew(old) && (await project.exists(old)) ? [old] : [];
  });
  return [...(showsOnlyExportedIcons ? [] : present.slice(0, 1)), ...(await Promise.all(others)).flat()];
}

/** Returns the path that the config names under these keys, if it is inside the project. */
function findFile(config: unknown, keys: readonly string[]): string | undefined {
  const value = keys.reduce<unknown>((parent, key) => (isRecord(parent) ? parent[key] : undefined), config);
  const path = typeof value === 'string' ? joinNamedPath('', value) : '';
  return isOutputPath(path) ? path : undefined;
}

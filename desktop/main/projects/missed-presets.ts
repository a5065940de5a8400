// Detects when icons for a project are exported into a folder where no project uses them, to warn the user.
import { basename, join, resolve } from 'node:path';
import { getPlatform, type Platform } from '@/lib/generator/presets';
import { findProjectAround } from '.';
import { showsIconsOf } from './detectors';
import { anyTrue, ProjectFolder } from './folder';
import { isIgnoredFolder } from './native-apple-search';
import { isSite } from './site-places';

/**
 * Returns the chosen presets whose icons seem to be meant for a project, but miss it. Users also collect icons in other
 * folders, even inside projects, but rarely in one that has a platform folder's name or contains a project for it.
 */
export async function findMissedPresets(
  outputDirectory: string,
  selectedPresets: readonly string[],
): Promise<readonly string[]> {
  const path = resolve(outputDirectory);
  const [withoutProject, around, inside] = await Promise.all([
    findPresetsWithoutProject(path, selectedPresets),
    findProjectAround(path),
    listFoldersInside(path),
  ]);
  if (around === path) return withoutProject;
  const candidates = around === null ? [...withoutProject, ...selectedPresets.filter(isForSites)] : withoutProject;
  const areMissed = candidates.map((preset) =>
    anyTrue([
      around !== null && hasFolderOfName(preset, basename(path)),
      ...inside.map((folder) => isProjectFor(folder, preset)),
    ]),
  );
  const missed = await Promise.all(areMissed);
  return candidates.filter((_, index) => missed[index]);
}

async function listFoldersInside(path: string): Promise<readonly ProjectFolder[]> {
  const entries = await new ProjectFolder(path).list();
  const folders = entries.filter((entry) => entry.isDirectory() && !isIgnoredFolder(entry.name));
  return folders.map(({ name }) => new ProjectFolder(join(path, name)));
}

/** Web icons can be used from any folder, so `findPresetsWithoutProject` never returns these presets. */
const isForSites = (preset: string): boolean => preset === 'web' || preset === 'pwa';

async function isProjectFor(folder: ProjectFolder, preset: string): Promise<boolean> {
  const platform = getPlatform(preset);
  return isForSites(preset) ? isSite(folder) : platform !== undefined && showsIconsOf(folder, platform);
}

/** NativeScript's folder for the icons of all platforms. */
const ALL_PLATFORMS = 'App_Resources';

function hasFolderOfName(preset: string, name: string): boolean {
  const folders = getPlatform(preset)?.preset.sizes.flatMap((size) => size.name.split('/').slice(0, -1)) ?? [];
  return [ALL_PLATFORMS, preset, ...folders].some((folder) => folder.toLowerCase() === name.toLowerCase());
}

/**
 * Returns the chosen presets that need a project, if the folder has none that uses their icons. An Apple preset is left
 * out if a multi-platform app with a part for that system is also exported: the app's own icons cover that part.
 */
export async function findPresetsWithoutProject(
  outputDirectory: string,
  selectedPresets: readonly string[],
): Promise<readonly string[]> {
  const folder = new ProjectFolder(resolve(outputDirectory));
  const platforms = Array.from(new Set(selectedPresets), (preset) => getPlatform(preset) ?? []).flat();
  const shown = await Promise.all(platforms.map((platform) => showsIconsOf(folder, platform)));
  const wholeApps = platforms.filter(({ project }, index) => shown[index] && project && project.markers !== 'xcode');
  const missing = platforms.map(async (platform, index) => {
    return shown[index] || (await isPartOfAny(folder, platform, wholeApps)) ? [] : [platform.preset.name];
  });
  return (await Promise.all(missing)).flat();
}

function isPartOfAny(folder: ProjectFolder, { project, appIconSets }: Platform, wholeApps: readonly Platform[]) {
  if (project?.markers !== 'xcode') return false;
  const iconSets = wholeApps.flatMap(({ appIconSets: { ios, iphone, mac } = {} }) =>
    appIconSets?.mac ? (mac ?? []) : (ios ?? iphone ?? []),
  );
  return anyTrue(iconSets.map((iconSet) => folder.hasDirectory(iconSet.replace(/\/.*/, ''))));
}

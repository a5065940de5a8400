import { join, posix } from 'node:path';
import { ProjectFolder } from '../project-detection/folder';
import { findNativeAppleTargetLayout } from '../project-detection/native-apple-layout';
import { findNativeAppleDirectoryMatches, joinRelative } from '../project-detection/native-apple-search';
import { isXcodeEntry } from '../project-detection/xcode-project';
import type { OwnPlaces } from './folder-files';

const ICON_SET = /^.*\.xcassets\/[^/]+\.appiconset(?=\/)/;

/** An Xcode project around an icon set that it doesn't have may have another one for the same app. */
export async function followXcodeProjects(folder: ProjectFolder, paths: readonly string[]): Promise<OwnPlaces> {
  const moves = new Map<string, string>();
  const obstacles: string[] = [];
  for (const iconSet of new Set(paths.flatMap((path) => ICON_SET.exec(path)?.[0] ?? []))) {
    const root = await findProjectAround(folder, iconSet);
    if (root === null) continue;
    const files = paths.filter((path) => path.startsWith(`${iconSet}/`));
    const project = new ProjectFolder(join(folder.path, root));
    let ownSet = iconSet;
    if (!(await folder.hasDirectory(iconSet))) {
      const system = files.some((path) => path.includes('/Icon-App-')) ? 'phone' : 'mac';
      const found = (await findNativeAppleTargetLayout(project, system)).iconSet;
      if (found !== null) ownSet = joinRelative(root, found);
    }
    for (const path of files)
      moves.set(
        path,
        path.replace(iconSet, () => ownSet),
      );
    // An icon of layers, which wins over the set of its name.
    const layered = `${posix.basename(ownSet, '.appiconset')}.icon`;
    const found = await findNativeAppleDirectoryMatches(project, '', layered);
    obstacles.push(...found.filter((path) => posix.basename(path) === layered).map((path) => joinRelative(root, path)));
  }
  return { moves, obstacles };
}

/** The nearest folder with an Xcode project. */
async function findProjectAround(folder: ProjectFolder, path: string): Promise<string | null> {
  const parent = posix.dirname(path);
  const around = parent === '.' ? '' : parent;
  if ((await folder.list(around)).some(({ name }) => isXcodeEntry(name))) return around;
  return around === '' || around === '/' ? null : findProjectAround(folder, around);
}

// An export has its icons where a platform's template has them, under the template's names. A project may say otherwise:
// then they go where it looks for them.
import type { DesktopExportFile } from '@/desktop/shared/files';
import { ProjectFolder } from '../project-detection/folder';
import { followAndroidManifests } from './android-manifest';
import { readAppConfigs } from './app-configs';
import { followXcodeProjects } from './xcode-places';

export async function moveToOwnPlaces(folder: string, exported: readonly DesktopExportFile[]) {
  const project = new ProjectFolder(folder);
  const paths = exported.map(({ relativePath }) => relativePath.replaceAll('\\', '/'));
  const places = await Promise.all(
    [followAndroidManifests, followXcodeProjects, readAppConfigs].map((follow) => follow(project, paths)),
  );
  const moves = new Map(places.flatMap((place) => [...place.moves]));
  // An Android app can have one icon for what are two in the export.
  const files = new Map(
    exported.map((file, index): [string, DesktopExportFile] => {
      const path = paths[index] ?? '';
      const relativePath = moves.get(path) ?? path;
      return [relativePath, { ...file, relativePath }];
    }),
  );
  return { files: [...files.values()], obstacles: [...new Set(places.flatMap(({ obstacles }) => obstacles))] };
}

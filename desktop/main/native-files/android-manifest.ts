import { readManifestIcons } from '../project-detection/android-app';
import type { ProjectFolder } from '../project-detection/folder';
import type { OwnPlaces } from './folder-files';

const LAUNCHER_ICON = /^((?:.*\/)?)res\/mipmap(-[^/]+)\/(ic_launcher(?:_round)?)(\.\w+)$/;
/** An icon can't be one of its own layers. */
const RESOURCE = /^@(mipmap|drawable(?!\/ic_launcher_(?:fore|back)ground))\/(\w+)$/;

/** The manifest of an Android app says which resources are its icons. */
export async function followAndroidManifests(project: ProjectFolder, paths: readonly string[]): Promise<OwnPlaces> {
  const moves = new Map<string, string>();
  const obstacles: string[] = [];
  for (const app of new Set(paths.flatMap((path) => LAUNCHER_ICON.exec(path)?.[1] ?? []))) {
    const manifest = `${app}AndroidManifest.xml`;
    const icons = readManifestIcons(await project.readText(manifest));
    if (icons === null) continue;
    const named: Readonly<Record<string, string>> = {
      ic_launcher: icons.icon ?? '',
      ...(icons.roundIcon !== undefined && { ic_launcher_round: icons.roundIcon }),
    };
    if (Object.values(named).some((icon) => !RESOURCE.test(icon))) obstacles.push(manifest);
    for (const path of paths) {
      const [, place, density, name = '', ending] = LAUNCHER_ICON.exec(path) ?? [];
      const [, type, ownName] = RESOURCE.exec(named[name] ?? '') ?? [];
      if (type && place === app) moves.set(path, `${app}res/${type}${density}/${ownName}${ending}`);
    }
  }
  return { moves, obstacles };
}

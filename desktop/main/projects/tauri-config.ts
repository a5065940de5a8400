import { joinNamedPath, type ProjectFolder } from './folder';
import type { ProjectAdaptation } from './project-adaptation';

const CONFIG = 'src-tauri/tauri.conf.json';
const ICONS = /"icon"\s*:\s*\[([^[\]]*)\]/;
/** Generated projects for phones, with copies of the icons. */
const GENERATED = ['src-tauri/gen/android', 'src-tauri/gen/apple'];

/** A Tauri app is built with the icons that its config names, and its phone versions with copies of their own. */
export async function findTauriObstacles(project: ProjectFolder, paths: readonly string[]): Promise<ProjectAdaptation> {
  const list = ICONS.exec((await project.readText(CONFIG)) ?? '')?.[1] ?? '';
  const named = Array.from(list.matchAll(/"(.*?)"/g), ([, icon = '']) => joinNamedPath('src-tauri', icon));
  const generated = await Promise.all(
    GENERATED.map(async (path) => ((await project.hasDirectory(path)) ? [path] : [])),
  );
  return { obstacles: [...(named.every((icon) => paths.includes(icon)) ? [] : [CONFIG]), ...generated.flat()] };
}

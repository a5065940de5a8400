// The layers of an adaptive icon are drawables. If a style of the project, such as that of the start screen, already
// uses a drawable with a layer's name, the exported layer gets a different name.
import type { ProjectFolder } from './folder';
import type { ProjectAdaptation } from './project-adaptation';

const LAYER = /^((?:.*\/)?res\/)drawable-nodpi\/(ic_launcher_\w+)\.\w+$/;
const ADAPTIVE_ICON = /\/mipmap-anydpi-v26\/\w+\.xml$/;

const rename = (layer: string) => layer.replace('ic_launcher_', 'ic_launcher_adaptive_');

export async function keepNamedDrawables(project: ProjectFolder, paths: readonly string[]): Promise<ProjectAdaptation> {
  const moves = new Map<string, string>();
  const renamed = new Map<string, ReadonlyMap<string, string>>();
  for (const resources of new Set(paths.flatMap((path) => LAYER.exec(path)?.[1] ?? []))) {
    const styled = await findDrawables(project, resources, /^values/);
    // A drawable that is a layer of the existing icon is replaced, even if a style also uses it.
    const layers = await findDrawables(project, resources, /^(mipmap|drawable)-.*(anydpi|v[23])/, '<adaptive-icon');
    const names = new Map<string, string>();
    for (const path of paths) {
      const [, resourceFolder, layer = ''] = LAYER.exec(path) ?? [];
      if (resourceFolder !== resources || !styled.has(layer) || layers.has(layer)) continue;
      moves.set(path, path.replace(layer, rename(layer)));
      names.set(`@drawable/${layer}`, `@drawable/${rename(layer)}`);
    }
    for (const path of paths) {
      if (path.startsWith(resources) && ADAPTIVE_ICON.test(path)) renamed.set(path, names);
    }
  }
  return { moves, renamed };
}

/** Finds the drawables named in the XML files of the matching folders, or only in files with the `requiredText`. */
async function findDrawables(project: ProjectFolder, resources: string, folders: RegExp, requiredText = '') {
  const matching = (await readResources(project, resources, folders)).filter((text) => text.includes(requiredText));
  return new Set(matching.join().match(/(?<=@drawable\/)\w+/g));
}

/** Reads the XML files in the matching folders. */
export async function readResources(project: ProjectFolder, resources: string, folders: RegExp) {
  const found = (await project.list(resources)).filter(({ name }) => folders.test(name));
  const texts = found.map(async ({ name: folder }) => {
    const files = (await project.list(`${resources}${folder}`)).filter(({ name }) => name.endsWith('.xml'));
    return Promise.all(files.map(({ name }) => project.readText(`${resources}${folder}/${name}`)));
  });
  return (await Promise.all(texts)).flat().filter((text) => text !== null);
}

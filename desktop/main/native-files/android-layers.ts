// The layers of an adaptive icon are drawables, which projects have for other things as well. One that a style names, such
// as that of the start screen, keeps its name for itself.
import type { ProjectFolder } from '../project-detection/folder';
import type { OwnPlaces } from './folder-files';

const LAYER = /^((?:.*\/)?res\/)drawable-nodpi\/(ic_launcher)(_\w+)\.\w+$/;
const ADAPTIVE_ICON = /\/mipmap-anydpi-v26\/\w+\.xml$/;
const DRAWABLE = /@drawable\/\w+/g;

export async function keepNamedDrawables(project: ProjectFolder, paths: readonly string[]): Promise<OwnPlaces> {
  const moves = new Map<string, string>();
  const renamed = new Map<string, ReadonlyMap<string, string>>();
  for (const resources of new Set(paths.flatMap((path) => LAYER.exec(path)?.[1] ?? []))) {
    const styles = await readResources(project, resources, /^values/);
    const icons = await readResources(project, resources, /^(mipmap|drawable)-.*(anydpi|v[23])/);
    // What is both a layer of the icon and something else shows the icon there, too.
    const layers = new Set(
      icons
        .filter((text) => text.includes('<adaptive-icon'))
        .join()
        .match(DRAWABLE),
    );
    const taken = new Set(
      styles
        .join()
        .match(DRAWABLE)
        ?.filter((drawable) => !layers.has(drawable)),
    );
    const names = new Map<string, string>();
    for (const path of paths) {
      const [, place, start, layer] = LAYER.exec(path) ?? [];
      if (place !== resources || !taken.has(`@drawable/${start}${layer}`)) continue;
      names.set(`@drawable/${start}${layer}`, `@drawable/${start}_adaptive${layer}`);
      moves.set(path, path.replace(`${start}${layer}`, `${start}_adaptive${layer}`));
    }
    for (const path of paths.filter((icon) => icon.startsWith(resources) && ADAPTIVE_ICON.test(icon))) {
      renamed.set(path, names);
    }
  }
  return { moves, renamed, obstacles: [] };
}

/** The texts in those of the resource folders that fit. */
async function readResources(project: ProjectFolder, resources: string, folders: RegExp): Promise<readonly string[]> {
  const found = (await project.list(resources)).filter(({ name }) => folders.test(name));
  const texts = found.map(async ({ name: folder }) => {
    const files = (await project.list(`${resources}${folder}`)).filter(({ name }) => name.endsWith('.xml'));
    return Promise.all(files.map(({ name }) => project.readText(`${resources}${folder}/${name}`)));
  });
  return (await Promise.all(texts)).flat().filter((text) => text !== null);
}

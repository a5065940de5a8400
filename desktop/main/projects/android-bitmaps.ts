// Start screens often show the launcher icon as a bitmap. An adaptive icon is none: where an app had only plain ones, it would
// crash as soon as it starts.
import { removeComments } from './android-app';
import { readResources } from './android-layers';
import type { ProjectFolder } from './folder';

/** Those of the icons that have to stay plain. */
export async function findBitmapIcons(
  project: ProjectFolder,
  resources: string,
  icons: readonly string[],
): Promise<readonly string[]> {
  const adaptive = await findAdaptiveIcons(project, resources);
  const plain = icons.filter((icon) => !adaptive.has(icon));
  if (plain.length === 0) return []; // a project can have thousands of drawables
  const texts = await readResources(project, resources, /^drawable/);
  const bitmaps = texts.flatMap((text) => removeComments(text).match(/<bitmap\b[^<>]*/g) ?? []);
  const shown = bitmaps.map((tag) => /\sandroid:src\s*=\s*["'](.*?)["']/.exec(tag)?.[1]);
  return plain.filter((icon) => shown.includes(icon));
}

async function findAdaptiveIcons(project: ProjectFolder, resources: string): Promise<ReadonlySet<string>> {
  const folders = (await project.list(resources)).filter(({ name }) => name.includes('-anydpi'));
  const found = folders.map(async ({ name: folder }) =>
    (await project.list(`${resources}${folder}`)).map(({ name }) => `@${folder.split('-')[0]}/${name.split('.')[0]}`),
  );
  return new Set((await Promise.all(found)).flat());
}

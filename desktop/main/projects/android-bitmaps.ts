// Start screens often show the launcher icon as a bitmap. An adaptive icon is none: where an app had only plain ones, it would
// crash as soon as it starts.
import { removeComments } from './android-app';
import { readResources } from './android-layers';
import type { ProjectFolder } from './folder';

/** Whether the icon has to stay plain. */
export async function isShownAsBitmap(project: ProjectFolder, resources: string, icon: string): Promise<boolean> {
  if ((await findAdaptiveIcons(project, resources)).has(icon)) return false;
  const texts = await readResources(project, resources, /^drawable/);
  const bitmaps = texts.flatMap((text) => removeComments(text).match(/<bitmap\b[^<>]*/g) ?? []);
  return bitmaps.some((tag) => /\sandroid:src\s*=\s*["'](.*?)["']/.exec(tag)?.[1] === icon);
}

async function findAdaptiveIcons(project: ProjectFolder, resources: string): Promise<ReadonlySet<string>> {
  const folders = (await project.list(resources)).filter(({ name }) => name.includes('-anydpi'));
  const found = folders.map(async ({ name: folder }) =>
    (await project.list(`${resources}${folder}`)).map(({ name }) => `@${folder.split('-')[0]}/${name.split('.')[0]}`),
  );
  return new Set((await Promise.all(found)).flat());
}

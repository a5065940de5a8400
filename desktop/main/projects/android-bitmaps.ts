// Start screens often show the launcher icon as a bitmap. An adaptive icon isn't a bitmap: an app that had only plain
// icons before would crash at its start.
import { removeComments } from './android-app';
import { readResources } from './android-layers';
import type { ProjectFolder } from './folder';

/** Whether a drawable shows the icon as a bitmap, so that it must not become adaptive. */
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

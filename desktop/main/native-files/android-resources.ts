// An Android build knows a resource by its folder and its name up to the first dot. Two files of one name, such as
// `ic_launcher.png` and `ic_launcher.webp`, end it with "Duplicate resources".
import { readdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { PlacedFile } from './folder-files';

/** Files in the way of the new ones, by the new file: paths relative to the same folder. */
export type SameResources = ReadonlyMap<PlacedFile, readonly string[]>;

const RESOURCE_FOLDER = /^(mipmap|drawable)/;

const resourceName = (path: string): string => basename(path).split('.', 1)[0] ?? '';

export async function findSameResources(files: readonly PlacedFile[]): Promise<SameResources> {
  const resources = files.filter(({ path }) => RESOURCE_FOLDER.test(basename(dirname(path))));
  const exported = new Set(resources.map(({ path }) => path));
  const found = new Map<PlacedFile, readonly string[]>();
  for (const folder of new Set(resources.map(({ path }) => dirname(path)))) {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []); // there is none yet
    const others = entries.filter((entry) => !entry.isDirectory() && !exported.has(join(folder, entry.name)));
    for (const file of resources.filter(({ path }) => dirname(path) === folder)) {
      const same = others.filter(({ name }) => resourceName(name) === resourceName(file.path));
      found.set(
        file,
        same.map(({ name }) => join(dirname(file.relativePath), name)),
      );
    }
  }
  return found;
}

export async function removeSameResources(file: PlacedFile, sameResources: SameResources): Promise<void> {
  for (const path of sameResources.get(file) ?? []) {
    await rm(join(dirname(file.path), basename(path)), { force: true });
  }
}

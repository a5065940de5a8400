// An export for phones only has no icons in tablet sizes, and the store rejects tablet apps without them. If an Xcode
// icon set or its project supports tablets, the largest icon replaces the phone icons: Xcode creates all sizes from it.
import { basename, dirname, join } from 'node:path';
import { formatContentsJson } from '@/lib/generator/preset-support/resources';
import type { PlacedFile } from '../native-files/folder-files';
import { anyTrue, ProjectFolder } from './folder';
import { getAppleSystem, type ListedImage, readListedImages } from './icon-set-list';
import { hasTabletApp } from './native-apple-layout';

const isForPhones = (image: ListedImage): boolean => getAppleSystem(image) === 'phone';
const isForTablets = (image: ListedImage): boolean =>
  isForPhones(image) && (image.idiom === 'ipad' || image.idiom === 'universal');

export async function keepTabletIcons(exported: readonly PlacedFile[]): Promise<readonly PlacedFile[]> {
  const files = new Map(exported.map((file) => [file.path, file]));
  for (const list of exported.filter(({ path }) => /\.appiconset[\\/]Contents\.json$/.test(path))) {
    const folder = dirname(list.path);
    const images = readListedImages(new TextDecoder().decode(list.data));
    const largest = images.find(({ idiom }) => idiom === 'ios-marketing');
    if (!largest || images.some(isForTablets)) continue;
    if (!(await servesTablets(folder, basename(list.path)))) continue;
    const { filename, size } = largest;
    for (const image of images.filter(isForPhones)) {
      if (image.filename !== filename) files.delete(join(folder, String(image.filename)));
    }
    const otherImages = images.filter((image) => !isForPhones(image));
    const contents = formatContentsJson([{ filename, idiom: 'universal', platform: 'ios', size }, ...otherImages]);
    files.set(list.path, { ...list, data: Buffer.from(contents) });
  }
  return [...files.values()];
}

/** Checks the project as well because a new one can support tablets while its icon set has no slots for them. */
async function servesTablets(iconSet: string, list: string): Promise<boolean> {
  const present = await new ProjectFolder(iconSet).readText(list);
  const around = ['../..', '../../..', '../../../..'].map((path) =>
    hasTabletApp(new ProjectFolder(join(iconSet, path))),
  );
  return anyTrue([readListedImages(present ?? '').some(isForTablets), ...around]);
}

// An export for phones alone has no icons in the sizes of tablets, and the store refuses an app that runs on them without
// any. Where an Xcode icon set or its project serves tablets, the largest icon stands for all: Xcode makes every size of it.
import { basename, dirname, join } from 'node:path';
import { formatContentsJson } from '@/lib/generator/preset-support/resources';
import type { PlacedFile } from '../native-files/folder-files';
import { anyOf, ProjectFolder } from './folder';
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
    const ofOthers = images.filter((image) => !isForPhones(image));
    const contents = formatContentsJson([{ filename, idiom: 'universal', platform: 'ios', size }, ...ofOthers]);
    files.set(list.path, { ...list, data: Buffer.from(contents) });
  }
  return [...files.values()];
}

/** A fresh project can be for tablets while its icon set has no place for them. */
async function servesTablets(iconSet: string, list: string): Promise<boolean> {
  const present = await new ProjectFolder(iconSet).readText(list);
  const around = ['../..', '../../..', '../../../..'].map((path) =>
    hasTabletApp(new ProjectFolder(join(iconSet, path))),
  );
  return anyOf([readListedImages(present ?? '').some(isForTablets), ...around]);
}

import { type AppIconAsset, iosAppIconAssets, macOSAppIconAssets, reactNativeIosAppIconAssets } from './apple';

/**
 * Writes the `Contents.json` of an Xcode AppIcon set. With `filenames`, which are relative to the set's folder, only
 * these images are listed.
 */
export function buildAppIconContentsJson(assets: readonly AppIconAsset[], filenames?: ReadonlySet<string>): string {
  const images = assets
    .filter(({ filename }) => !filenames || filenames.has(filename))
    .flatMap(({ filename, records }) => records.map(({ idiom, size, scale }) => ({ idiom, size, scale, filename })));
  return formatContentsJson(images);
}

export function formatContentsJson(images: readonly unknown[]): string {
  return `${JSON.stringify({ images, info: { version: 1, author: 'xcode' } }, null, 2)}\n`;
}

/** Merges two `Contents.json` texts: the images of the first, followed by those that only the second contains. */
export function mergeContentsLists(first: string, second: string): string {
  const images = [first, second].flatMap((text): readonly unknown[] => JSON.parse(text).images);
  return formatContentsJson([...new Map(images.map((image) => [JSON.stringify(image), image])).values()]);
}

export function buildIosAppIconContentsJson(filenames?: ReadonlySet<string>): string {
  return buildAppIconContentsJson(iosAppIconAssets, filenames);
}

export function buildReactNativeIosAppIconContentsJson(filenames?: ReadonlySet<string>): string {
  return buildAppIconContentsJson(reactNativeIosAppIconAssets, filenames);
}

export function buildMacOSAppIconContentsJson(filenames?: ReadonlySet<string>): string {
  return buildAppIconContentsJson(macOSAppIconAssets, filenames);
}

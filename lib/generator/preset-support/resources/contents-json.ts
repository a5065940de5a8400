import { type AppIconAsset, iosAppIconAssets, macOSAppIconAssets, reactNativeIosAppIconAssets } from './apple';

/**
 * The text of an Xcode AppIcon set's `Contents.json`. With `filenames`, only images of these names
 * (relative to the set's folder) are listed.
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

export function buildIosAppIconContentsJson(filenames?: ReadonlySet<string>): string {
  return buildAppIconContentsJson(iosAppIconAssets, filenames);
}

export function buildReactNativeIosAppIconContentsJson(filenames?: ReadonlySet<string>): string {
  return buildAppIconContentsJson(reactNativeIosAppIconAssets, filenames);
}

export function buildMacOSAppIconContentsJson(filenames?: ReadonlySet<string>): string {
  return buildAppIconContentsJson(macOSAppIconAssets, filenames);
}

import { macOSAppIconAssets } from '../preset-support/resources';
import type { PresetSize } from './types';

/** The folder of images that are only used in ICO and ICNS files. */
const BUNDLE_FOLDER = '__bundle__';

/** The image sizes that Windows programs expect in an ICO file. */
export const ICO_SIZES: readonly number[] = [16, 24, 32, 48, 64, 128, 256];

export function createIcoBundleOnlySizes(prefix = BUNDLE_FOLDER): PresetSize[] {
  return ICO_SIZES.map((size) => ({
    width: size,
    height: size,
    name: `${prefix}/icon-${size}.png`,
    bundleOnly: true,
  }));
}

export function createIcnsBundleOnlySizes(prefix = BUNDLE_FOLDER): PresetSize[] {
  return macOSAppIconAssets.map(({ width, height, filename }) => ({
    width,
    height,
    name: `${prefix}/${filename}`,
    bundleOnly: true,
  }));
}

export function createDesktopBundleOnlySizes(prefix = BUNDLE_FOLDER): PresetSize[] {
  return [...createIcoBundleOnlySizes(prefix), ...createIcnsBundleOnlySizes(prefix)];
}

export function createSingleDesktopPngSize(path: string, size = 512): PresetSize[] {
  return [{ width: size, height: size, name: path }];
}

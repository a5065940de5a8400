import type { PresetSize } from '../../presets/types';

/** One entry of an AppIcon set's descriptor; `size` is in points. */
export interface AppIconRecord {
  readonly idiom: 'iphone' | 'ipad' | 'ios-marketing' | 'mac';
  readonly size: string;
  readonly scale: '1x' | '2x' | '3x';
}

/** One image of an Xcode AppIcon set. Several records can refer to it. */
export interface AppIconAsset {
  readonly width: number;
  readonly height: number;
  readonly filename: string;
  readonly records: readonly AppIconRecord[];
}

export const NATIVE_IOS_APP_ICON_BASE_PATH = 'Assets.xcassets/AppIcon.appiconset';
export const NATIVE_MACOS_APP_ICON_BASE_PATH = 'Assets.xcassets/AppIcon.appiconset';
export const NATIVE_MACOS_RESOURCES_BASE_PATH = 'Resources';
export const NATIVE_MACOS_ICNS_BUNDLE_BASE_PATH = `${NATIVE_MACOS_RESOURCES_BASE_PATH}/__bundle__`;
export const NATIVE_MACOS_ICNS_FILENAME = `${NATIVE_MACOS_RESOURCES_BASE_PATH}/AppIcon.icns`;

/** Matches the paths of icons for iPhone and iPad in projects of any kind. */
export const APPLE_ICONS =
  /(^|\/)(Assets|Images)\.xcassets\/AppIcon\.appiconset\/|^Build\/IOS\/Resources\/Graphics\/|^Assets\/GlimBra\/Icons\/iOS\//;

/** `scale` is the screen's number of pixels per point. */
function createAsset(
  name: string,
  points: number,
  scale: 1 | 2 | 3,
  idioms: readonly AppIconRecord['idiom'][],
): AppIconAsset {
  const size = `${points}x${points}`;
  return {
    width: points * scale,
    height: points * scale,
    filename: name,
    records: idioms.map((idiom) => ({ idiom, size, scale: `${scale}x` })),
  };
}

const iosAsset = (points: number, scale: 1 | 2 | 3, ...idioms: readonly AppIconRecord['idiom'][]) =>
  createAsset(`Icon-App-${points}x${points}@${scale}x.png`, points, scale, idioms);

export const iosAppIconAssets: readonly AppIconAsset[] = [
  iosAsset(20, 1, 'ipad'),
  iosAsset(20, 2, 'iphone', 'ipad'),
  iosAsset(20, 3, 'iphone'),
  iosAsset(29, 1, 'ipad'),
  iosAsset(29, 2, 'iphone', 'ipad'),
  iosAsset(29, 3, 'iphone'),
  iosAsset(40, 1, 'ipad'),
  iosAsset(40, 2, 'iphone', 'ipad'),
  iosAsset(40, 3, 'iphone'),
  iosAsset(60, 2, 'iphone'),
  iosAsset(60, 3, 'iphone'),
  iosAsset(76, 1, 'ipad'),
  iosAsset(76, 2, 'ipad'),
  iosAsset(83.5, 2, 'ipad'),
  iosAsset(1024, 1, 'ios-marketing'),
];

/** React Native's template targets the iPhone only. */
export const reactNativeIosAppIconAssets: readonly AppIconAsset[] = iosAppIconAssets
  .map((asset) => ({ ...asset, records: asset.records.filter(({ idiom }) => idiom !== 'ipad') }))
  .filter(({ records }) => records.length > 0);

const macAsset = (points: number, scale: 1 | 2) =>
  createAsset(`icon_${points}x${points}${scale === 2 ? '@2x' : ''}.png`, points, scale, ['mac']);

/** The ICNS writer also uses these file names, to find the slots of the images. */
export const macOSAppIconAssets: readonly AppIconAsset[] = [16, 32, 128, 256, 512].flatMap((points) => [
  macAsset(points, 1),
  macAsset(points, 2),
]);

function buildSizes(basePath: string, assets: readonly AppIconAsset[]): PresetSize[] {
  return assets.map(({ width, height, filename }) => ({ width, height, name: `${basePath}/${filename}` }));
}

export function buildIosAppIconSizes(basePath: string): PresetSize[] {
  return buildSizes(basePath, iosAppIconAssets);
}

export function buildReactNativeIosAppIconSizes(basePath: string): PresetSize[] {
  return buildSizes(basePath, reactNativeIosAppIconAssets);
}

export function buildMacOSAppIconSizes(basePath: string): PresetSize[] {
  return buildSizes(basePath, macOSAppIconAssets);
}

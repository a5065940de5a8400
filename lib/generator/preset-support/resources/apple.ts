import type { PresetSize } from '../../presets/types';

/** One entry of an AppIcon set's descriptor; `size` is in points. */
export interface AppIconRecord {
  readonly idiom: 'iphone' | 'ipad' | 'ios-marketing' | 'mac';
  readonly size: string;
  readonly scale: '1x' | '2x' | '3x';
}

/** One image of an Xcode AppIcon set. It can serve several records. */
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

function iosAsset(
  pixels: number,
  points: string,
  scale: AppIconRecord['scale'],
  ...idioms: AppIconRecord['idiom'][]
): AppIconAsset {
  return {
    width: pixels,
    height: pixels,
    filename: `Icon-App-${points}@${scale}.png`,
    records: idioms.map((idiom) => ({ idiom, size: points, scale })),
  };
}

export const iosAppIconAssets: readonly AppIconAsset[] = [
  iosAsset(20, '20x20', '1x', 'ipad'),
  iosAsset(40, '20x20', '2x', 'iphone', 'ipad'),
  iosAsset(60, '20x20', '3x', 'iphone'),
  iosAsset(29, '29x29', '1x', 'ipad'),
  iosAsset(58, '29x29', '2x', 'iphone', 'ipad'),
  iosAsset(87, '29x29', '3x', 'iphone'),
  iosAsset(40, '40x40', '1x', 'ipad'),
  iosAsset(80, '40x40', '2x', 'iphone', 'ipad'),
  iosAsset(120, '40x40', '3x', 'iphone'),
  iosAsset(120, '60x60', '2x', 'iphone'),
  iosAsset(180, '60x60', '3x', 'iphone'),
  iosAsset(76, '76x76', '1x', 'ipad'),
  iosAsset(152, '76x76', '2x', 'ipad'),
  iosAsset(167, '83.5x83.5', '2x', 'ipad'),
  iosAsset(1024, '1024x1024', '1x', 'ios-marketing'),
];

/** React Native's template targets the iPhone only. */
export const reactNativeIosAppIconAssets: readonly AppIconAsset[] = iosAppIconAssets
  .map((asset) => ({ ...asset, records: asset.records.filter(({ idiom }) => idiom !== 'ipad') }))
  .filter(({ records }) => records.length > 0);

function macAsset(points: number, scale: '1x' | '2x'): AppIconAsset {
  const pixels = scale === '2x' ? points * 2 : points;
  const size = `${points}x${points}`;
  return {
    width: pixels,
    height: pixels,
    filename: scale === '2x' ? `icon_${size}@2x.png` : `icon_${size}.png`,
    records: [{ idiom: 'mac', size, scale }],
  };
}

/** The file names are also those by which the ICNS writer knows its slots. */
export const macOSAppIconAssets: readonly AppIconAsset[] = [16, 32, 128, 256, 512].flatMap((points) => [
  macAsset(points, '1x'),
  macAsset(points, '2x'),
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

import { buildAndroidLegacySizes } from '../../preset-support/resources';
import { createDesktopBundleOnlySizes, ICO_SIZES } from '../bundle-sizes';
import { squareSize, squareSizes } from '../square-sizes';
import type { PlatformPreset, PresetSize } from '../types';

function unitySizes(folder: string, pixels: readonly number[]): PresetSize[] {
  return squareSizes(pixels, (size) => `Assets/GlimBra/Icons/${folder}/icon-${size}.png`);
}

export const unity: PlatformPreset = {
  name: 'unity',
  description: 'Unity icon pack with Android/iOS/Desktop assets and auto-apply editor script',
  sizes: [
    ...unitySizes('Standalone', [16, 32, 64, 128, 256, 512]),
    ...unitySizes('Android/Legacy', [36, 48, 72, 96, 144, 192]),
    ...unitySizes('Android/Round', [48, 72, 96, 144, 192]),
    ...unitySizes('iOS/Application', [120, 152, 167, 180]),
    ...unitySizes('iOS/Spotlight', [80, 120]),
    ...unitySizes('iOS/Settings', [58, 87]),
    ...unitySizes('iOS/Notification', [40, 60]),
    ...unitySizes('iOS/Marketing', [1024]),
  ],
};

const UNREAL_IOS_GRAPHICS = 'Build/IOS/Resources/Graphics';

export const unreal: PlatformPreset = {
  name: 'unreal',
  description: 'Unreal Engine build resources for Android, iOS, Windows, and macOS',
  sizes: [
    ...buildAndroidLegacySizes('Build/Android/res'),
    squareSize(512, 'Build/Android/playstore.png'),
    squareSize(120, `${UNREAL_IOS_GRAPHICS}/Default-iPhone-120.png`),
    squareSize(180, `${UNREAL_IOS_GRAPHICS}/iPhone-App-180.png`),
    squareSize(152, `${UNREAL_IOS_GRAPHICS}/Default-iPad-152.png`),
    squareSize(167, `${UNREAL_IOS_GRAPHICS}/iPad-Pro-167.png`),
    squareSize(80, `${UNREAL_IOS_GRAPHICS}/Default-Spotlight-80.png`),
    squareSize(120, `${UNREAL_IOS_GRAPHICS}/iPhone-Spotlight-120.png`),
    squareSize(58, `${UNREAL_IOS_GRAPHICS}/Default-Settings-58.png`),
    squareSize(87, `${UNREAL_IOS_GRAPHICS}/iPhone-Settings-87.png`),
    squareSize(40, `${UNREAL_IOS_GRAPHICS}/Default-Notification-40.png`),
    squareSize(60, `${UNREAL_IOS_GRAPHICS}/iPhone-Notification-60.png`),
    squareSize(1024, `${UNREAL_IOS_GRAPHICS}/Marketing-1024.png`),
    ...createDesktopBundleOnlySizes(),
  ],
  bundledOutputs: [
    { format: 'ico', filename: 'Build/Windows/Application.ico', includeSizes: ICO_SIZES },
    { format: 'icns', filename: 'Build/Mac/Application.icns' },
  ],
};

export const godot: PlatformPreset = {
  name: 'godot',
  description: 'Godot project icon replacement with desktop bundle overrides',
  sizes: [squareSize(512, 'icon.png'), ...createDesktopBundleOnlySizes()],
  bundledOutputs: [
    { format: 'ico', filename: 'icon.ico', includeSizes: ICO_SIZES },
    { format: 'icns', filename: 'icon.icns' },
  ],
};

// Apple's tools refuse app icons of phones and tablets with an alpha channel, even one that is opaque everywhere. Icons
// for the Mac keep theirs: the room that the dock asks for would turn into a white frame.

const CATALOGUE = String.raw`(Assets|Images)\.xcassets/AppIcon\.appiconset/`;

const APPLE_ICONS = new RegExp(`^(.*/)?${CATALOGUE}|^Build/IOS/Resources/Graphics/|^Assets/GlimBra/Icons/iOS/`, 's');

const OPAQUE_FILES: ReadonlyMap<string, RegExp> = new Map([
  ['ios', APPLE_ICONS],
  ['react-native', APPLE_ICONS],
  ['unity', APPLE_ICONS],
  ['unreal', APPLE_ICONS],
  ['flutter', /^ios\/Runner\/Assets\.xcassets\/AppIcon\.appiconset\//],
  ['kotlin-compose', /^iosApp\/iosApp\/Assets\.xcassets\/AppIcon\.appiconset\//],
  ['ionic', /^ios\/App\/App\/Assets\.xcassets\/AppIcon\.appiconset\//],
  ['xamarin', /^iOS\/Assets\.xcassets\/AppIcon\.appiconset\//],
  ['expo', /^assets\/images\/icon\.png$/],
]);

/** `path` is the file's path inside the preset's part of the pack, with the React Native app name filled in. */
export function shouldForceOpaqueRgbPng(preset: string, path: string): boolean {
  return OPAQUE_FILES.get(preset)?.test(path) ?? false;
}

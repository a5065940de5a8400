// The paths and names of exported files, and where a React Native app's name goes into them.
import type { PresetSize } from '../presets/types';

export interface ExportPathOptions {
  readonly reactNativeIosAppName?: string;
}

/** Stands for the app's name in output paths until the files are written. */
export const REACT_NATIVE_IOS_APP_NAME_TOKEN = '__APP_NAME__';

export function isReactNativePreset(preset: string): boolean {
  return preset === 'react-native';
}

export function getReactNativeIosAppIconBasePath(appName: string = REACT_NATIVE_IOS_APP_NAME_TOKEN): string {
  return `ios/${appName}/Images.xcassets/AppIcon.appiconset`;
}

export function applyExportPathOptions(path: string, options?: ExportPathOptions): string {
  const appName = options?.reactNativeIosAppName?.trim();
  // Not replaceAll: it would expand "$&" and its like in a name.
  return appName ? path.split(REACT_NATIVE_IOS_APP_NAME_TOKEN).join(appName) : path;
}

/** True when the name can be one folder's: "." and ".." would put the icons somewhere else. */
export function isSingleFolderName(name: string): boolean {
  const folder = name.trim();
  return folder !== '.' && folder !== '..' && !/[/\\]/.test(folder) && fitsFileSystem(folder);
}

/** True for a path that stays in the folder of the export. The names of custom sizes come from people, files and agents. */
export function isOutputPath(path: string): boolean {
  const parts = path.split(/[/\\]/);
  const isAbsolute = /^[a-z]:/i.test(path);
  return !isAbsolute && parts.every((part) => part.trim() !== '' && part.trim() !== '..' && fitsFileSystem(part));
}

/** A custom size that an agent asks for. One that can't be drawn would end every export. */
export const isUsableSize = ({ name, width, height }: PresetSize): boolean =>
  isOutputPath(name) && [width, height].every((side) => Number.isInteger(side) && side >= 1 && side <= 4096);

/** File systems take 255 bytes a name. */
function fitsFileSystem(name: string): boolean {
  return !/\p{Cc}/u.test(name) && new TextEncoder().encode(name).length <= 255;
}

const IMAGE_ENDING = /\.(png|webp|jpe?g|svg|gif|avif|apng|bmp|tiff?|ico|icns)$/i;

/** The name of a size without the ending that its file gets anew: "logo.dark.png" → "logo.dark". */
export const removeImageEnding = (name: string): string => name.replace(IMAGE_ENDING, '');

/** Equal for sizes whose files would replace each other, on some systems also where only capitals differ. */
export const getFileKey = (name: string): string => removeImageEnding(name).toLowerCase();

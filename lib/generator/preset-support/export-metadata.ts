// Rules for the paths and names of exported files, which can contain the name of a React Native app.
import type { PresetSize } from '../presets/types';

export interface ExportPathOptions {
  readonly reactNativeIosAppName?: string;
}

/** The placeholder for the app's name in output paths, until the files are written. */
export const REACT_NATIVE_IOS_APP_NAME_TOKEN = '__APP_NAME__';

export function isReactNativePreset(preset: string): boolean {
  return preset === 'react-native';
}

export function getReactNativeIosAppIconBasePath(appName: string = REACT_NATIVE_IOS_APP_NAME_TOKEN): string {
  return `ios/${appName}/Images.xcassets/AppIcon.appiconset`;
}

export function applyExportPathOptions(path: string, options?: ExportPathOptions): string {
  const appName = options?.reactNativeIosAppName?.trim();
  // Not `replaceAll`, which would expand patterns such as "$&" in the name.
  return appName ? path.split(REACT_NATIVE_IOS_APP_NAME_TOKEN).join(appName) : path;
}

/** Whether a folder can have this name. "." and ".." would place the icons somewhere else. */
export function isSingleFolderName(name: string): boolean {
  const folder = name.trim();
  return folder !== '.' && folder !== '..' && !/[/\\]/.test(folder) && fitsFileSystem(folder);
}

/** Whether a path stays in the export folder. Users, files and agents choose the names of custom sizes. */
export function isOutputPath(path: string): boolean {
  const parts = path.split(/[/\\]/);
  const isAbsolute = /^[a-z]:/i.test(path);
  return !isAbsolute && parts.every((part) => part.trim() !== '' && part.trim() !== '..' && fitsFileSystem(part));
}

/** Checks a custom size from an agent. One that can't be drawn would make every export fail. */
export const isUsableSize = ({ name, width, height }: PresetSize): boolean =>
  isOutputPath(name) && [width, height].every((side) => Number.isInteger(side) && side >= 1 && side <= 4096);

/** File systems limit names to 255 bytes. */
function fitsFileSystem(name: string): boolean {
  return !/\p{Cc}/u.test(name) && new TextEncoder().encode(name).length <= 255;
}

const IMAGE_EXTENSION = /\.(png|webp|jpe?g|svg|gif|avif|apng|bmp|tiff?|ico|icns)$/i;

/** Removes the image extension from a size's name, because its file gets a new one: "logo.dark.png" → "logo.dark". */
export const removeImageExtension = (name: string): string => name.replace(IMAGE_EXTENSION, '');

/** A key that is equal for sizes whose files would replace each other. Some systems ignore case in file names. */
export const getFileKey = (name: string): string => removeImageExtension(name).toLowerCase();

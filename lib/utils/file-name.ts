import { imageMimeTypeOfName } from './image/image-format';

/** "my.logo.png" → "my.logo". Only extensions of images are removed: "Acme 2.0 final" stays as it is. */
export function removeExtension(fileName: string): string {
  return imageMimeTypeOfName(fileName) ? fileName.slice(0, fileName.lastIndexOf('.')) : fileName;
}

/** Replaces spaces and characters that file systems refuse with "-". */
export function hyphenate(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are among what file systems refuse
  return text.replace(/[<>:"/\\|?*\u0000-\u001F\s-]+/g, '-');
}

/** Keeps letters and digits of any script, "_" and "-". The rest becomes "-", including the invisible mark in "❤️". */
export const hyphenateSymbols = (text: string): string => text.replace(/(?:[^\p{L}\p{M}\p{N}_-]|\uFE0F)+/gu, '-');

/** Shortens a text without leaving half an emoji at the end. */
export function truncateText(length: number, text: string): string {
  return text.length > length ? text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '') : text;
}

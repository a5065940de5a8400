import { imageMimeTypeOfName } from './image/image-format';

/** "my.logo.png" → "my.logo". What else follows a dot belongs to the name: "Acme 2.0 final". */
export function removeExtension(fileName: string): string {
  return imageMimeTypeOfName(fileName) ? fileName.slice(0, fileName.lastIndexOf('.')) : fileName;
}

/** Has "-" for spaces and what file systems refuse. */
export function hyphenate(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are among what file systems refuse
  return text.replace(/[<>:"/\\|?*\u0000-\u001F\s-]+/g, '-');
}

/** Has "-" for all but the letters and digits of any script, "_" and "-". "❤️" is two signs, the second among marks. */
export const hyphenateSigns = (text: string): string => text.replace(/(?:[^\p{L}\p{M}\p{N}_-]|\uFE0F)+/gu, '-');

/** Leaves no half of an emoji at the end. */
export function cutTo(length: number, text: string): string {
  return text.length > length ? text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '') : text;
}

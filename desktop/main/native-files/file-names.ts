import { extname } from 'node:path';

const MAX_LENGTH = 160;
/** File systems allow 255. The rest is reserved for the date that is put in front of some names. */
const MAX_BYTES = 220;
/** Longer text after the last dot isn't treated as an extension. */
const MAX_EXTENSION_LENGTH = 16;

// biome-ignore lint/suspicious/noControlCharactersInRegex: Windows forbids control characters in file names
const UNSAFE_CHARACTERS = /[<>:"/\\|?*\u0000-\u001f]/g;
/** Windows would write to a device, or would store the file under a different name. */
const RESERVED_NAMES = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)|[. ]$/i;

const characters = new Intl.Segmenter();

/** A short name without characters that any system forbids, for a save dialog or one of the application's folders. */
export function sanitizeSuggestedName(name: string | null | undefined, fallback: string): string {
  const safe = (name || fallback).trim().replace(UNSAFE_CHARACTERS, '-');
  return shorten(safe) || fallback;
}

/** Keeps the extension, and never splits a character that consists of several code points. */
function shorten(name: string): string {
  const isTooLong = (text: string) => text.length > MAX_LENGTH || Buffer.byteLength(text) > MAX_BYTES;
  if (!isTooLong(name)) return name;
  const found = extname(name);
  const extension = found.length <= MAX_EXTENSION_LENGTH ? found : '';
  let stem = '';
  for (const { segment } of characters.segment(name.slice(0, name.length - extension.length))) {
    if (isTooLong(stem + segment + extension)) break;
    stem += segment;
  }
  return stem + extension;
}

/** Throws when the system doesn't allow a file with this relative path. */
export function assertUsablePath(path: string, platform: NodeJS.Platform): void {
  const isReserved = (name: string) => name.search(UNSAFE_CHARACTERS) >= 0 || RESERVED_NAMES.test(name);
  if (path.includes('\0') || (platform === 'win32' && path.split(/[\\/]/).some(isReserved))) {
    throw new Error(`"${path.replaceAll('\0', '\\0')}" is not a valid file name on this system.`);
  }
}

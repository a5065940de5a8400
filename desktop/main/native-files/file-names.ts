const MAX_LENGTH = 160;

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are among what Windows takes in no name
const UNSAFE_CHARACTERS = /[<>:"/\\|?*\u0000-\u001f]/g;
/** Windows would write to a device, or under another name than asked for. */
const RESERVED_NAMES = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)|[. ]$/i;

/** A name that every system takes, for a save dialog or a folder of ours. */
export function sanitizeSuggestedName(name: string | null | undefined, fallback: string): string {
  const safe = (name || fallback).trim().replace(UNSAFE_CHARACTERS, '-');
  return safe.slice(0, MAX_LENGTH) || fallback;
}

/** Fails for a relative path that can't be a file's. */
export function assertUsablePath(path: string, platform: NodeJS.Platform): void {
  const isReserved = (name: string) => name.search(UNSAFE_CHARACTERS) >= 0 || RESERVED_NAMES.test(name);
  if (path.includes('\0') || (platform === 'win32' && path.split(/[\\/]/).some(isReserved))) {
    throw new Error(`"${path.replaceAll('\0', '\\0')}" is not a file name that this system allows.`);
  }
}

const MAX_LENGTH = 160;

/** A file name that every system takes, for a save dialog or a folder of ours. */
export function sanitizeSuggestedName(name: string | null | undefined, fallback: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what no file name may hold
  const safe = (name || fallback).trim().replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-');
  return safe.slice(0, MAX_LENGTH) || fallback;
}

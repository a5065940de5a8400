// Which language the user's desktop speaks. On macOS and Windows the browser asks the system itself; on Linux some
// builds say English to every page.
import type { System } from './display';

/** In the order in which programs look for it. */
const LOCALE_VARIABLES = ['LC_ALL', 'LC_MESSAGES', 'LANG'] as const;

export function languageFlags({ platform, env }: System): readonly string[] {
  if (platform === 'darwin' || platform === 'win32') return [];
  const locale = LOCALE_VARIABLES.map((name) => env[name]).find(Boolean);
  const language = toLanguageTag(locale);
  if (!language) return [];
  // A list of its own, "ja:en", comes first, but only counts where the desktop speaks a language at all.
  const wishes = (env.LANGUAGE ?? '').split(':').map(toLanguageTag).filter(Boolean);
  return [`--accept-lang=${[...new Set([...wishes, language])].join(',')}`];
}

/** "ja_JP.UTF-8" is "ja-JP"; "C" and "POSIX" are no language. */
function toLanguageTag(locale: string | undefined): string | undefined {
  return /^[a-z]{2,3}(?:_[A-Z]{2})?(?=[.@]|$)/.exec(locale ?? '')?.[0].replace('_', '-');
}

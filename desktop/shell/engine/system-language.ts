// Tells the browser the language of the user's desktop. On macOS and Windows, the browser asks the system itself; on
// Linux, some builds report English to every page.
import type { System } from './display';

/** In order of precedence. */
const LOCALE_VARIABLES = ['LC_ALL', 'LC_MESSAGES', 'LANG'] as const;

export function languageFlags({ platform, env }: System): readonly string[] {
  if (platform === 'darwin' || platform === 'win32') return [];
  const locale = LOCALE_VARIABLES.map((name) => env[name]).find(Boolean);
  const language = toLanguageTag(locale);
  if (!language) return [];
  // `LANGUAGE`, a list such as "ja:en", takes precedence, but only counts when the locale names a language.
  const preferred = (env.LANGUAGE ?? '').split(':').map(toLanguageTag).filter(Boolean);
  return [`--accept-lang=${[...new Set([...preferred, language])].join(',')}`];
}

/** Turns "ja_JP.UTF-8" into "ja-JP". "C" and "POSIX" aren't languages. */
function toLanguageTag(locale: string | undefined): string | undefined {
  return /^[a-z]{2,3}(?:_[A-Z]{2})?(?=[.@]|$)/.exec(locale ?? '')?.[0].replace('_', '-');
}

/** Stores the user's language as a preference, and in a cookie for guests and the web site. */
import { detectBrowserLanguage, isLanguageCode, type LanguageCode } from './languages';

export const LANGUAGE_COOKIE_NAME = 'glimbra-language';
/** A year, in seconds. */
export const LANGUAGE_COOKIE_MAX_AGE = 31_536_000;

/** Access to the user's preference, passed in so that this folder doesn't depend on accounts. */
export interface LanguagePreference {
  /** Resolves to an empty string when no language was ever chosen. */
  readonly read: (isSignedIn: boolean) => Promise<string>;
  /** Resolves to false when the account's copy could not be written. */
  readonly save: (language: LanguageCode, isSignedIn: boolean) => Promise<boolean>;
}

declare global {
  interface WindowEventMap {
    'language-changed': CustomEvent<{ readonly language: LanguageCode }>;
  }
}

/** Never rejects: falls back to the browser's language. */
export async function getStoredLanguage(preference: LanguagePreference, isSignedIn: boolean): Promise<LanguageCode> {
  const fromCookie = readCookie();
  if (fromCookie && !isSignedIn) return fromCookie;
  try {
    const stored = await preference.read(isSignedIn);
    if (isLanguageCode(stored)) {
      writeCookie(stored);
      return stored;
    }
  } catch (error) {
    console.error('Failed to get stored language:', error);
  }
  return detectBrowserLanguage();
}

/** Numbers the user's choices, so that a slow write can't override a newer choice. */
let newestChoice = 0;

/** Never rejects: resolves to false when the choice was not stored everywhere. */
export async function storeLanguage(
  preference: LanguagePreference,
  language: LanguageCode,
  isSignedIn: boolean,
): Promise<boolean> {
  newestChoice += 1;
  const choice = newestChoice;
  try {
    const isStored = await preference.save(language, isSignedIn);
    if (isStored && choice === newestChoice) {
      writeCookie(language);
      window.dispatchEvent(new CustomEvent('language-changed', { detail: { language } }));
    }
    return isStored;
  } catch (error) {
    console.error('Failed to store language:', error);
    return false;
  }
}

function readCookie(): LanguageCode | null {
  if (typeof document === 'undefined') return null;
  const start = `${LANGUAGE_COOKIE_NAME}=`;
  const entry = document.cookie.split('; ').find((cookie) => cookie.startsWith(start));
  try {
    const value = decodeURIComponent(entry?.slice(start.length) ?? '');
    return isLanguageCode(value) ? value : null;
  } catch {
    return null;
  }
}

function writeCookie(language: LanguageCode): void {
  if (typeof document === 'undefined') return;
  const attributes = ['Path=/', `Max-Age=${LANGUAGE_COOKIE_MAX_AGE}`, 'SameSite=Lax'];
  if (location.protocol === 'https:') attributes.push('Secure');
  // biome-ignore lint/suspicious/noDocumentCookie: the cookie store is asynchronous, and missing on plain HTTP.
  document.cookie = [`${LANGUAGE_COOKIE_NAME}=${encodeURIComponent(language)}`, ...attributes].join('; ');
}

export type LanguageCode = 'en' | 'zh' | 'ko' | 'ja';

export interface LanguageInfo {
  readonly code: LanguageCode;
  readonly name: string;
  readonly nativeName: string;
}

export const DEFAULT_LANGUAGE: LanguageCode = 'en';

/** In display order. */
export const SUPPORTED_LANGUAGES: Readonly<Record<LanguageCode, LanguageInfo>> = {
  en: { code: 'en', name: 'English', nativeName: 'English' },
  zh: { code: 'zh', name: 'Chinese', nativeName: '中文' },
  ko: { code: 'ko', name: 'Korean', nativeName: '한국어' },
  ja: { code: 'ja', name: 'Japanese', nativeName: '日本語' },
};

export function isLanguageCode(value: unknown): value is LanguageCode {
  return typeof value === 'string' && Object.hasOwn(SUPPORTED_LANGUAGES, value);
}

export function detectBrowserLanguage(): LanguageCode {
  const tag = navigator.language.toLowerCase();
  return Object.values(SUPPORTED_LANGUAGES).find(({ code }) => tag.startsWith(code))?.code ?? DEFAULT_LANGUAGE;
}

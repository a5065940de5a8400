import { createContext, useContext } from 'react';
import type { UiDictionary } from './dictionaries/ui-dictionary';
import type { LanguageCode } from './languages';

export interface LanguageContextValue {
  readonly language: LanguageCode;
  /** Stores the language and switches to it. */
  readonly setLanguage: (language: LanguageCode) => Promise<void>;
  /** All texts in the current language. English until another language has loaded. */
  readonly t: UiDictionary;
  /** True while the language is being determined or its texts are loading. */
  readonly loading: boolean;
}

export const LanguageContext = createContext<LanguageContextValue | null>(null);

export function useLanguage(): LanguageContextValue {
  const value = useContext(LanguageContext);
  if (!value) throw new Error('useLanguage must be used within a LanguageProvider');
  return value;
}

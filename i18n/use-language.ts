import { createContext, useContext } from 'react';
import type { UiDictionary } from './dictionaries/ui-dictionary';
import type { LanguageCode } from './languages';

export interface LanguageContextValue {
  readonly language: LanguageCode;
  /** Remembers the language and shows it. */
  readonly setLanguage: (language: LanguageCode) => Promise<void>;
  /** The texts of the language: complete at any time, in English until another language has come. */
  readonly t: UiDictionary;
  /** True while it is being found out which language to show, or its texts are on their way. */
  readonly loading: boolean;
}

export const LanguageContext = createContext<LanguageContextValue | null>(null);

export function useLanguage(): LanguageContextValue {
  const value = useContext(LanguageContext);
  if (!value) throw new Error('useLanguage must be used within a LanguageProvider');
  return value;
}

import { type ReactNode, useMemo } from 'react';
import { en } from '../dictionaries/en';
import type { UiDictionary } from '../dictionaries/ui-dictionary';
import type { LanguageCode } from '../languages';
import { LanguageContext } from '../use-language';

interface TestLanguageProps {
  readonly children: ReactNode;
  readonly language?: LanguageCode;
  readonly t?: UiDictionary;
  readonly setLanguage?: (language: LanguageCode) => Promise<void>;
}

const ignoreChange = async () => {};

/** Provides a fixed language to the components of a test: `render(<Panel />, { wrapper: TestLanguage })`. */
export function TestLanguage({ children, language = 'en', t = en, setLanguage = ignoreChange }: TestLanguageProps) {
  const value = useMemo(() => ({ language, t, setLanguage, loading: false }), [language, t, setLanguage]);
  return <LanguageContext value={value}>{children}</LanguageContext>;
}

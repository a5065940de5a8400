import { en } from './dictionaries/en';
import type { UiDictionary } from './dictionaries/ui-dictionary';
import type { LanguageCode } from './languages';

const others = import.meta.glob<Record<string, UiDictionary>>('./dictionaries/{zh,ko,ja}/index.ts');

/** English is part of the page; the others come when they are first asked for. */
export async function loadDictionary(language: LanguageCode): Promise<UiDictionary> {
  if (language === 'en') return en;
  const dictionary = (await others[`./dictionaries/${language}/index.ts`]?.())?.[language];
  if (!dictionary) throw new Error(`There is no dictionary for ${language}`);
  return dictionary;
}

import { en } from './dictionaries/en';
import type { UiDictionary } from './dictionaries/ui-dictionary';
import type { LanguageCode } from './languages';

/** English is bundled with the page. Other languages are loaded on first use. */
export async function loadDictionary(language: LanguageCode): Promise<UiDictionary> {
  switch (language) {
    case 'en':
      return en;
    case 'zh':
      return (await import('./dictionaries/zh')).zh;
    case 'ko':
      return (await import('./dictionaries/ko')).ko;
    case 'ja':
      return (await import('./dictionaries/ja')).ja;
  }
}

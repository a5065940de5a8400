/** Determines the user's language and provides its texts to all components below. */
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { en } from './dictionaries/en';
import type { UiDictionary } from './dictionaries/ui-dictionary';
import { getStoredLanguage, type LanguagePreference, storeLanguage } from './language-storage';
import { DEFAULT_LANGUAGE, type LanguageCode } from './languages';
import { loadDictionary } from './load-dictionary';
import { localizePath } from './localize-path';
import { LanguageContext } from './use-language';

export interface LanguageProviderProps {
  readonly children: ReactNode;
  readonly preference: LanguagePreference;
  readonly isSignedIn: boolean;
  readonly initialLanguage?: LanguageCode;
  readonly initialTranslations?: UiDictionary;
  /** "route" is for the web site, where the URL of a page determines its language. */
  readonly mode?: 'preference' | 'route';
  readonly navigate?: (path: string) => void;
}

interface Shown {
  readonly language: LanguageCode;
  readonly t: UiDictionary;
}

const openPath = (path: string) => location.assign(path);

export function LanguageProvider({
  children,
  preference,
  isSignedIn,
  initialLanguage,
  initialTranslations,
  mode = 'preference',
  navigate = openPath,
}: LanguageProviderProps) {
  const [shown, setShown] = useState<Shown>({
    language: initialLanguage ?? DEFAULT_LANGUAGE,
    t: initialTranslations ?? en,
  });
  const [loading, setLoading] = useState(mode === 'preference');
  const { language } = shown;
  const hasInitialTranslations = initialTranslations !== undefined;

  // The user's choice and the stored language can load at the same time: only the newest request counts.
  const newestRequestId = useRef(0);
  const shownLanguage = useRef(language);
  const request = useCallback(async (find: () => Promise<Shown | null>) => {
    newestRequestId.current += 1;
    const requestId = newestRequestId.current;
    setLoading(true);
    const found = await find().catch((error) => {
      console.error('Error loading language:', error);
      return null;
    });
    if (requestId !== newestRequestId.current) return;
    if (found) {
      shownLanguage.current = found.language;
      setShown(found);
    }
    setLoading(false);
  }, []);

  useEffect(() => {
    if (mode !== 'preference') return;
    void request(async () => {
      const stored = await getStoredLanguage(preference, isSignedIn);
      if (hasInitialTranslations && stored === language) return null;
      return { language: stored, t: await loadDictionary(stored) };
    });
    return () => {
      newestRequestId.current += 1;
    };
  }, [mode, preference, isSignedIn, hasInitialTranslations, language, request]);

  useEffect(() => {
    if (mode !== 'route' || !initialLanguage || !initialTranslations) return;
    shownLanguage.current = initialLanguage;
    setShown({ language: initialLanguage, t: initialTranslations });
    setLoading(false);
  }, [mode, initialLanguage, initialTranslations]);

  const show = useCallback(
    async (next: LanguageCode) => {
      if (mode === 'route') return navigate(localizePath((location.pathname || '/') + location.hash, next));
      if (next === shownLanguage.current) {
        newestRequestId.current += 1;
        return setLoading(false);
      }
      await request(async () => {
        try {
          return { language: next, t: await loadDictionary(next) };
        } catch (error) {
          console.error('Error loading language:', error);
          return { language: DEFAULT_LANGUAGE, t: en };
        }
      });
    },
    [mode, navigate, request],
  );

  useEffect(() => {
    const showChosen = ({ detail }: WindowEventMap['language-changed']) => void show(detail.language);
    window.addEventListener('language-changed', showChosen);
    return () => window.removeEventListener('language-changed', showChosen);
  }, [show]);

  // The fonts depend on these attributes, so they must be set before the texts are painted.
  useLayoutEffect(() => {
    document.documentElement.lang = language;
    document.documentElement.dataset.language = language;
  }, [language]);

  const setLanguage = useCallback(
    async (next: LanguageCode) => {
      const storing = storeLanguage(preference, next, isSignedIn);
      if (mode === 'route') await storing; // the next page reads the stored language
      await show(next);
    },
    [mode, preference, isSignedIn, show],
  );

  const value = useMemo(() => ({ ...shown, setLanguage, loading }), [shown, setLanguage, loading]);
  return <LanguageContext value={value}>{children}</LanguageContext>;
}

import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ja } from './dictionaries/ja';
import { type LanguageCode, useLanguage } from './index';
import { LanguageProvider, type LanguageProviderProps } from './LanguageProvider';

vi.mock(import('./load-dictionary'), async (load) => {
  const { loadDictionary } = await load();
  return {
    loadDictionary: (language) =>
      language === 'ko' ? Promise.reject(new Error('The file is gone')) : loadDictionary(language),
  };
});

let current: ReturnType<typeof useLanguage>;
function Reader() {
  current = useLanguage();
  return null;
}

const open = (props: Partial<LanguageProviderProps>) => {
  const preference = {
    read: async () => localStorage.getItem('language') ?? '',
    save: async (language: LanguageCode) => {
      localStorage.setItem('language', language);
      return true;
    },
  };
  return render(
    <LanguageProvider preference={preference} isSignedIn={true} {...props}>
      <Reader />
    </LanguageProvider>,
  );
};

beforeEach(() => localStorage.clear());

test("when the texts of a language can't be loaded, English replaces them", async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  localStorage.setItem('language', 'ja');
  await open({});
  await vi.waitFor(() => expect(current).toMatchObject({ language: 'ja', loading: false, t: ja }));
  await current.setLanguage('ko');
  await vi.waitFor(() => expect(current).toMatchObject({ language: 'en', loading: false }));
  expect(current.t.common.cancel).toBe('Cancel');
  expect(log).toHaveBeenCalledWith('Error loading language:', new Error('The file is gone'));
  log.mockRestore();
});

test("a chosen language applies before it is stored, and a slow save doesn't restore an earlier choice", async () => {
  const stores: (() => void)[] = [];
  let known = 'en';
  const save = (language: LanguageCode) => {
    known = language;
    return new Promise<boolean>((resolve) => stores.push(() => resolve(true)));
  };
  await open({ preference: { read: async () => known, save } });
  await vi.waitFor(() => expect(current.loading).toBe(false));
  await current.setLanguage('ja');
  await vi.waitFor(() => expect(current.language).toBe('ja'));
  await current.setLanguage('zh');
  for (const finish of stores) finish();
  await vi.waitFor(() => expect(document.cookie).toContain('glimbra-language=zh'));
  expect(current.language).toBe('zh');
});

test('for guests, only a chosen language is stored; the default keeps following the system', async () => {
  // biome-ignore lint/suspicious/noDocumentCookie: the language storage does the same
  document.cookie = 'glimbra-language=; Path=/; Max-Age=0';
  await open({ isSignedIn: false });
  await vi.waitFor(() => expect(current).toMatchObject({ language: 'en', loading: false }));
  expect(document.cookie).not.toContain('glimbra-language');
  await current.setLanguage('ja');
  await vi.waitFor(() => expect(document.cookie).toContain('glimbra-language=ja'));
});

test('on the web site, the URL determines the language, so choosing another language opens another page', async () => {
  const testUrl = location.href;
  history.replaceState(null, '', '/ja#faq');
  const navigate = vi.fn();
  await open({ mode: 'route', initialLanguage: 'ja', initialTranslations: ja, navigate });
  await current.setLanguage('zh');
  expect(new Set(navigate.mock.calls.flat())).toEqual(new Set(['/zh#faq']));
  expect(current).toMatchObject({ language: 'ja', loading: false });
  history.replaceState(null, '', testUrl);
});

test('outside a provider, the hook throws a clear error', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  await expect(render(<Reader />)).rejects.toThrow('useLanguage must be used within a LanguageProvider');
  log.mockRestore();
});

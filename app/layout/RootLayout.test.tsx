import { StrictMode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { type LanguageCode, useLanguage } from '@/i18n';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { RootLayout } from './RootLayout';

const COOKIE = 'glimbra-language';

const setCookie = (value: string, maxAge = 60) => {
  // biome-ignore lint/suspicious/noDocumentCookie: the page writes the cookie this way too.
  document.cookie = `${COOKIE}=${value}; Path=/; Max-Age=${maxAge}`;
};
const readCookie = () => document.cookie.split('; ').find((cookie) => cookie.startsWith(COOKIE));

beforeEach(() => {
  setCookie('', 0);
  localStorage.clear();
  useSessionStore.getState().reset();
});
afterEach(() => vi.restoreAllMocks());

function Sample() {
  const { t, language, setLanguage, loading } = useLanguage();
  const choose = (code: LanguageCode) => () => setLanguage(code);
  return (
    <>
      <p>{`${language}: ${t.common.cancel}${loading ? '...' : ''}`}</p>
      <button type="button" onClick={choose('ja')}>
        ja
      </button>
      <button type="button" onClick={choose('en')}>
        en
      </button>
    </>
  );
}

const open = () =>
  render(
    <StrictMode>
      <RootLayout>
        <Sample />
      </RootLayout>
    </StrictMode>,
  );
const shows = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible();

test("a guest's choice of language applies at once, and is restored the next time", async () => {
  installFakeBridge({ 'app.getStatus': sampleStatus() });
  const first = await open();
  await shows('en: Cancel');
  await page.getByRole('button', { name: 'ja' }).click();
  await shows('ja: キャンセル');
  expect(document.documentElement.lang).toBe('ja');
  expect(document.documentElement.dataset.language).toBe('ja');
  expect(localStorage.getItem('language')).toBe('ja');
  expect(readCookie()).toBe(`${COOKIE}=ja`);

  await first.unmount();
  localStorage.clear();
  await open();
  await shows('ja: キャンセル');
  await page.getByRole('button', { name: 'en' }).click();
  await shows('en: Cancel');
});

test('after a sign-in the language of the account replaces the one in the cookie', async () => {
  setCookie('ko');
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': sampleResponse({ preferences: { language: 'zh' } }),
  });
  await open();
  await shows('ko: 취소');
  useSessionStore.getState().setSession(sampleSession('ada'));
  await shows('zh: 取消');
  expect(readCookie()).toBe(`${COOKIE}=zh`);
  expect(host.calls('api.request').every(([request]) => request.url === '/api/user/preferences')).toBe(true);
});

test('a choice that the service refuses still applies here, and is sent again with the next request for preferences', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const heldResponse = Promise.withResolvers<void>();
  const respond = async ({ method }: RemoteApiRequest) => {
    if (method === 'POST') return sampleResponse('', 500);
    if (localStorage.getItem('language') === 'ja') await heldResponse.promise;
    return sampleResponse({ preferences: { language: 'en' } });
  };
  const host = installFakeBridge({ 'app.getStatus': sampleStatus({ userId: 'ada' }), 'api.request': respond });
  useSessionStore.getState().setSession(sampleSession('ada'));
  await open();
  await shows('en: Cancel');
  await page.getByRole('button', { name: 'ja' }).click();
  await shows('ja: キャンセル...');
  expect(readCookie()).toBe(`${COOKIE}=en`);
  heldResponse.resolve();
  await shows('ja: キャンセル');
  expect(log).toHaveBeenCalledWith('Failed to sync preference to server');
  const isWrite = ([request]: [RemoteApiRequest]) => request.method === 'POST';
  await expect.poll(() => host.calls('api.request').filter(isWrite).length).toBeGreaterThan(1);
});

test.each([
  ['zh-TW', 'zh: 取消'],
  ['en-GB', 'en: Cancel'],
  ['fr-FR', 'en: Cancel'],
])('without a valid choice, the language of the browser decides: %s', async (tag, text) => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(tag);
  setCookie('klingon');
  localStorage.setItem('language', 'klingon');
  installFakeBridge({ 'app.getStatus': sampleStatus() });
  await open();
  await shows(text);
  expect(readCookie()).toBe(`${COOKIE}=klingon`);
});

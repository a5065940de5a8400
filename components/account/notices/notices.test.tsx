import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { ja } from '@/i18n/dictionaries/ja';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { AuthenticatedSiteNoticeCenter } from './AuthenticatedSiteNoticeCenter';
import { CURRENT_LEGAL_NOTICE, formatSiteNoticeDate, type SiteNotice } from './site-notice';

const notice = (given: Partial<SiteNotice>): SiteNotice => ({ ...CURRENT_LEGAL_NOTICE, payload: null, ...given });
const signIn = (id: string) => useSessionStore.getState().setSession(sampleSession(id));
const cards = () => page.getByRole('article').elements().length;
const storedFor = (id: string) => JSON.parse(localStorage.getItem(`glimbra-site-notices:${id}`) ?? 'null');

beforeEach(() => {
  localStorage.clear();
  useSessionStore.getState().reset();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('shows each user the new terms until they are dismissed, without reporting that to the service', async () => {
  installFakeBridge();
  const request = vi.spyOn(window, 'fetch');
  localStorage.setItem('glimbra-site-notices:ada', '[broken');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await render(<AuthenticatedSiteNoticeCenter includeCurrentLegalNotice />, { wrapper: TestLanguage });
  expect(cards()).toBe(0);
  signIn('ada');
  const card = page.getByRole('article', { name: 'Terms updated' });
  await expect.element(card).toHaveTextContent('Nov 28, 2026');
  const link = card.getByRole('link', { name: 'Review terms' });
  await expect.element(link).toHaveAttribute('href', 'https://glimbra.example/terms-of-service');
  await card.getByRole('button', { name: 'Dismiss' }).click();
  await vi.waitFor(() => expect(cards()).toBe(0));
  expect(storedFor('ada')).toEqual({ 'legal-update-2026-11-28': '2026-11-28', 'tos-update': '2026-11-28' });

  signIn('bob');
  await expect.element(card).toBeVisible();
  signIn('ada');
  await vi.waitFor(() => expect(cards()).toBe(0));
  expect(request).not.toHaveBeenCalled();
});

test("of the service's notices, shows only newer terms, and reports each once, retrying after a failure", async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const reportedIds: unknown[] = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (_, options) => {
    reportedIds.push(JSON.parse(String(options?.body)).noticeIds);
    return new Response(null, { status: reportedIds.length === 1 ? 500 : 200 });
  });
  const notices = [
    notice({ id: 'old', version: '2026-11-28' }),
    notice({ id: 'new', version: '2027-01-05', effectiveAt: '2027-01-05T00:00:00.000Z' }),
    notice({ id: 'other', noticeKey: 'other', kind: 'survey' }),
  ];
  signIn('ada');
  const center = <AuthenticatedSiteNoticeCenter ownerId="ada" notices={notices} includeCurrentLegalNotice />;
  const screen = await render(
    <TestLanguage language="ja" t={ja}>
      {center}
    </TestLanguage>,
  );
  await vi.waitFor(() => expect(cards()).toBe(2));
  await expect.element(page.getByRole('article').first()).toHaveTextContent('2027年1月5日更新');
  await expect
    .element(page.getByRole('link', { name: ja.siteNotices.tosUpdate.review }).last())
    .toHaveAttribute('href', '/ja/terms-of-service');
  await vi.waitFor(() => expect(reportedIds).toHaveLength(2));
  await screen.rerender(
    <TestLanguage>
      <AuthenticatedSiteNoticeCenter ownerId="ada" notices={notices} includeCurrentLegalNotice />
    </TestLanguage>,
  );
  await expect.element(page.getByRole('article').first()).toHaveTextContent('Jan 5, 2027');
  expect(reportedIds).toEqual([
    ['new', 'other'],
    ['new', 'other'],
  ]);
});

test('a notice with a countdown closes itself', async () => {
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response());
  signIn('ada');
  const notices = [notice({ id: 'new', version: '2027-01-05', autoDismissMs: 300 })];
  await render(<AuthenticatedSiteNoticeCenter notices={notices} />, { wrapper: TestLanguage });
  await vi.waitFor(() => expect(storedFor('ada')).toMatchObject({ new: '2027-01-05' }));
  expect(cards()).toBe(0);
});

test.each([
  ['en', 'Nov 28, 2026'],
  ['zh', '2026年11月28日'],
  ['fr', 'Nov 28, 2026'],
])('formats a date in %s, whatever the time of day', (language, text) => {
  expect(formatSiteNoticeDate(language, CURRENT_LEGAL_NOTICE.effectiveAt)).toBe(text);
  expect(formatSiteNoticeDate(language, '2026-11-28T23:50:00.000Z')).toBe(text);
});

// The history in the web edition, where the page keeps it in its own databases.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { addHistoryEntry, getHistoryEntries } from '@/client/page-db/history-db';
import { saveAIImageBlob } from '@/client/page-db/materials-db';
import { clearPageDatabases } from '@/client/page-db/testing/clear-page-databases';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { HistoryDialog } from './HistoryDialog';

const THUMBNAIL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

const entry = (imageName: string, given: Partial<HistoryGenerationRecord> = {}): HistoryGenerationRecord => ({
  exportId: `export-${imageName}`,
  timestamp: Date.now(),
  imageName,
  imagePreview: THUMBNAIL,
  selectedPresets: ['ios'],
  processingOptions: createDefaultProcessingOptions(),
  generatedIconsCount: 3,
  sourceImageId: null,
  aiGeneratedImageId: null,
  ...given,
});

const cloudEntry = (name: string, given: object = {}) => ({
  id: `cloud-${name}`,
  displayName: name,
  createdAt: '2026-05-01T10:00:00Z',
  presets: ['ios', 'web'],
  iconCount: 12,
  processingOptionsVersion: '2025-01-01',
  exportOptionsVersion: '2025-01-01',
  sourceImage: { id: 'up', imageUrl: '/api/static/image/up.png', filename: 'up.png' },
  sourceImageId: 'up',
  ...given,
});

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await clearPageDatabases();
});
afterEach(() => {
  useSessionStore.getState().reset();
  vi.restoreAllMocks();
});

/** `generations` are the exports that the account still has. */
function startService(generations: readonly { readonly id: string }[]) {
  const realFetch = globalThis.fetch;
  let remaining = generations;
  return vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, options) => {
    const url = new URL(String(input), location.href);
    if (url.pathname.startsWith('/api/static/')) return new Response('from the cloud');
    if (url.pathname !== '/api/history') return realFetch(input, options);
    if (options?.method === 'DELETE') remaining = remaining.filter(({ id }) => id !== url.searchParams.get('id'));
    return Response.json({ generations: remaining });
  });
}

async function open(userId?: string) {
  if (userId) useSessionStore.getState().setSession(sampleSession(userId));
  const onRestore = vi.fn<(record: HistoryGenerationRecord) => void>();
  await render(<HistoryDialog open hideTrigger onRestore={onRestore} />, { wrapper: TestLanguage });
  return onRestore;
}

const row = (name: string) => page.getByRole('button', { name: new RegExp(`^${name} `) });
const button = (name: string) => page.getByRole('button', { name, exact: true });

async function choose(name: string, item: string) {
  await row(name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: item }).click();
}

test('a guest restores, renames and deletes exports without requests to the service', async () => {
  const fetchSpy = startService([]);
  await addHistoryEntry(entry('Fox'));
  await addHistoryEntry(entry('Wolf'));
  const onRestore = await open();
  await expect.element(row('Fox')).toHaveTextContent('Local');
  await row('Fox').click();
  const fox = { imageName: 'Fox', imagePreview: THUMBNAIL };
  await expect.poll(() => onRestore.mock.lastCall?.[0]).toMatchObject(fox);

  await choose('Fox', 'Rename');
  await userEvent.fill(page.getByRole('textbox'), 'Red fox');
  await userEvent.keyboard('{Enter}');
  await expect.element(row('Red fox')).toBeVisible();
  await choose('Wolf', 'Delete');
  await button('Delete').last().click();
  // Rows can't be found while the dialog is open.
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument();
  await expect.element(row('Wolf')).not.toBeInTheDocument();
  await expect.poll(() => getHistoryEntries()).toMatchObject([{ imageName: 'Red fox' }]);
  expect(fetchSpy.mock.calls.filter(([input]) => String(input).includes('/api/'))).toEqual([]);
});

test('an export of the account is restored with its full image, from this device or from the cloud', async () => {
  await saveAIImageBlob('ai', new Blob(['from here']), 'ada');
  const copy = { isThumbnail: true, exportId: 'cloud-Fox' };
  await addHistoryEntry(entry('Fox', { ...copy, aiGeneratedImageId: 'ai' }), 'ada');
  await addHistoryEntry(entry('Wolf', { ...copy, exportId: 'e2', sourceImageId: 'up' }), 'ada');
  startService([cloudEntry('Wolf', { exportId: 'e2' }), cloudEntry('Owl')]);
  const onRestore = await open('ada');
  for (const [name, image] of [
    ['Fox', 'from here'],
    ['Wolf', 'from the cloud'],
    ['Owl', 'from the cloud'],
  ] as const) {
    await row(name).click();
    await expect.poll(() => onRestore.mock.lastCall?.[0].imageName).toBe(name);
    expect(atob(onRestore.mock.lastCall?.[0].imagePreview.split(',')[1] ?? '')).toBe(image);
  }
  expect(onRestore.mock.lastCall?.[0]).toMatchObject({ selectedPresets: ['ios', 'web'], sourceImageId: 'up' });
});

test('clearing deletes the exports of the user, here and in the cloud, but not those of guests', async () => {
  await addHistoryEntry(entry('Fox'), 'ada');
  await addHistoryEntry(entry('Guest'));
  const fetchSpy = startService([cloudEntry('Owl')]);
  await open('ada');
  await expect.element(row('Owl')).toHaveTextContent('Synced');
  await row('Guest').click({ button: 'right' });
  await expect.element(page.getByRole('menuitem', { name: 'Delete' })).toBeVisible();
  expect(page.getByRole('menuitem', { name: 'Rename' }).query()).toBeNull();
  await userEvent.keyboard('{Escape}');
  await button('Clear History').click();
  await page.getByRole('alertdialog').getByRole('button').last().click();
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument();
  await expect.element(row('Owl')).not.toBeInTheDocument();
  await expect.element(row('Fox')).not.toBeInTheDocument();
  await expect.element(row('Guest')).toBeVisible();
  await expect.element(button('Clear History')).not.toBeInTheDocument();
  expect(await getHistoryEntries(null, 'ada')).toMatchObject([{ imageName: 'Guest' }]);
  const deletions = fetchSpy.mock.calls.filter(([, options]) => options?.method === 'DELETE');
  expect(deletions.map(([url]) => url)).toEqual(['/api/history?id=cloud-Owl']);
});

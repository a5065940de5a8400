import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { dispatchUserSignOut } from '@/client/account/sign-out-event';
import { type FakeResponses, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { DesktopHistoryEntry } from '@/desktop/shared/editor-records';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { normalizeProcessingOptions } from '@/lib/generator/processing-options';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { useToast } from '@/stores/toast';
import { HistoryDialog } from './HistoryDialog';

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

const entry = (index: number, given: Partial<DesktopHistoryEntry> = {}): DesktopHistoryEntry => ({
  id: `hist_${index}`,
  namespace: 'user:ada',
  exportId: `export-${index}`,
  remoteId: null,
  displayName: `Export ${index}`,
  previewImage: PIXEL,
  snapshot: {
    processingOptions: normalizeProcessingOptions({}),
    selectedPresets: ['ios', 'android', 'web', 'pwa', 'macos', 'windows', 'qt'],
    selectedSizes: {},
    customSizes: {},
    currentSourceImageUrl: PIXEL,
    currentSourceImageId: 'mat_1',
    currentAiImageId: null,
  },
  createdAt: 1_800_000_000_000 - index * 60_000,
  updatedAt: 1_800_000_000_000 - index * 60_000,
  ...given,
});

const outdated = {
  id: 'cloud_1',
  displayName: 'Old planet',
  createdAt: '2024-08-02T10:31:00Z',
  exportOptionsVersion: '2025-01-01',
  previewImage: PIXEL,
};

beforeEach(() => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  useSessionStore.getState().reset();
  vi.restoreAllMocks();
});

const Toasts = () => useToast().toasts.map(({ id, description }) => <p key={id}>{description}</p>);

async function open(entries: readonly DesktopHistoryEntry[], responses: FakeResponses = {}) {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'history.list': entries,
    'api.request': sampleResponse({ generations: [outdated] }),
    'sync.isRemoteDeleted': false,
    ...responses,
  });
  const props = { onRestore: vi.fn(), onOpenChange: vi.fn() };
  await render(
    <>
      <HistoryDialog open hideTrigger {...props} />
      <Toasts />
    </>,
    { wrapper: TestLanguage },
  );
  return { host, ...props };
}

const row = (name: string) => page.getByRole('button', { name: new RegExp(`^${name} `) });
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('shows local exports while the cloud does not respond, and restores them by keyboard', async () => {
  const { onRestore, onOpenChange } = await open([entry(1), entry(2)], {
    'api.request': () => new Promise<never>(() => {}),
  });
  await expect.element(row('Export 1')).toHaveTextContent('iOS, Android, Web, PWA, macOS+2');
  await expect.element(page.getByRole('searchbox')).toHaveFocus();
  row('Export 1').element().focus();
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(onRestore).toHaveBeenCalledWith(expect.objectContaining({ desktopId: 'hist_2', imagePreview: PIXEL }));
  expect(onOpenChange).toHaveBeenCalledWith(false);
});

test('explains why an export from the cloud cannot be restored', async () => {
  const { onRestore } = await open([]);
  // Forced, as the explanation covers the row if an earlier test has left the pointer there.
  await row('Old planet').hover({ force: true });
  await expect
    .element(page.getByRole('tooltip'))
    .toHaveTextContent('The source image was deleted The style was saved by an older version');
  await row('Old planet').click({ force: true });
  expect(onRestore).not.toHaveBeenCalled();
});

test('an export from the cloud is not restored without its image, and the list shows an error', async () => {
  const image = { id: 'up_1', imageUrl: '/api/static/image/up_1.png', filename: 'planet.png' };
  const restorable = { ...outdated, sourceImage: image, processingOptionsVersion: '2025-01-01' };
  const { onRestore } = await open([], {
    'api.request': ({ url }) =>
      url.includes('/static/') ? sampleResponse('', 500) : sampleResponse({ generations: [restorable] }),
    'sync.getMaterialByRemoteId': null,
    'sync.updateRemoteMaterialMetadata': null,
  });
  await row('Old planet').click();
  await expect.element(page.getByText('Cannot be restored')).toBeVisible();
  await expect.element(row('Old planet')).toHaveAttribute('aria-disabled', 'false');
  expect(onRestore).not.toHaveBeenCalled();
});

test('finds exports by any word, and returns to the first page after each search', async () => {
  await open(Array.from({ length: 41 }, (_, index) => entry(index)));
  await button('Next').click();
  await button('Next').click();
  await expect.element(row('Export 40')).toBeVisible();
  await expect.element(button('Next')).toBeDisabled();
  await userEvent.fill(page.getByRole('searchbox'), 'planet 39');
  await expect.element(row('Export 39')).toBeVisible();
  expect(page.getByRole('listitem').elements()).toHaveLength(2);
  await userEvent.fill(page.getByRole('searchbox'), 'zebra');
  await expect.element(page.getByText('No results found')).toBeVisible();
});

test('keeps an export that the cloud failed to delete, and shows an error', async () => {
  await open([entry(1)], {
    'history.delete': { deleted: true },
    'api.request': ({ method }) =>
      method === 'DELETE' ? sampleResponse('', 500) : sampleResponse({ generations: [outdated] }),
  });
  await expect.element(row('Old planet')).toBeVisible();
  await row('Old planet').click({ button: 'right', force: true });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await button('Delete').last().click();
  await expect.element(page.getByText('Failed to delete')).toBeVisible();
  await expect.element(row('Old planet')).toBeVisible();
});

test('without local exports, a failed request to the cloud shows an error, not an empty history', async () => {
  const { host } = await open([], { 'api.request': sampleResponse('', 500) });
  await expect.element(page.getByText('Failed to load')).toBeVisible();
  host.respond('api.request', sampleResponse({ generations: [] }));
  await button('Try Again').click();
  await expect.element(page.getByText('No exports yet')).toBeVisible();
});

test('offers a retry when all requests have failed, and is cleared by a sign-out', async () => {
  const { host } = await open([], {
    'history.list': () => {
      throw new Error('No store');
    },
    'api.request': sampleResponse('', 500),
  });
  await expect.element(page.getByText('Failed to load')).toBeVisible();
  host.respond('history.list', [entry(1)]);
  await button('Try Again').click();
  await expect.element(row('Export 1')).toBeVisible();
  dispatchUserSignOut();
  await expect.element(row('Export 1')).not.toBeInTheDocument();
});

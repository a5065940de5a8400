// The library in pages without a host: images stored in the browser, and images in the account.

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { importFileInPage } from '@/client/materials/import-in-page';
import { getUploadedImages } from '@/client/page-db/materials-db';
import { syncManager } from '@/client/page-db/sync-manager';
import { clearPageDatabases } from '@/client/page-db/testing/clear-page-databases';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { paintImage } from '@/lib/testing/test-images';
import { useMaterialsStore } from '@/stores/materials';
import { useRefusedImagesStore } from '@/stores/refused-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { MaterialsLibrary } from './MaterialsLibrary';

const IMAGE_URL = paintImage(12, 8, (context) => context.fillRect(0, 0, 6, 8));
const createdAt = 1_767_225_600_000;
const ROCKET = {
  id: 'ai_1',
  type: 'ai',
  prompt: 'rocket',
  displayName: 'Rocket',
  imageUrl: `${IMAGE_URL}#1`,
  createdAt,
};
const MOON = { id: 'up_1', type: 'uploaded', filename: 'moon.png', imageUrl: `${IMAGE_URL}#2`, createdAt };

const onSelectImage = vi.fn();
/** The ids of the images left in the account, and the requests that changed images there. */
let remaining: readonly string[];
let changes: string[];

function handleRequest(request: string, { pathname, searchParams }: URL): Response {
  if (pathname === '/api/materials/first-page') {
    const materials = [ROCKET, MOON].filter(({ id }) => remaining.includes(id));
    const none = { images: [], total: 0 };
    return Response.json({ all: { materials, total: materials.length }, uploaded: none, ai: none });
  }
  if (!request.startsWith('GET')) changes.push(request);
  if (request.startsWith('DELETE')) remaining = remaining.filter((id) => id !== searchParams.get('id'));
  return Response.json({});
}

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(syncManager, 'syncFromCloudResults').mockResolvedValue();
  await clearPageDatabases();
  onSelectImage.mockReset();
  remaining = [ROCKET.id, MOON.id];
  changes = [];
  const realFetch = window.fetch;
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const url = new URL(String(input), location.href);
    const request = `${options?.method ?? 'GET'} ${url.pathname}${url.search}`;
    return url.pathname.startsWith('/api/') ? handleRequest(request, url) : realFetch(input, options);
  });
  useMaterialsStore.setState(useMaterialsStore.getInitialState());
  useSessionStore.getState().setInitialized(); // a guest
});
afterEach(() => {
  localStorage.clear();
  useSessionStore.getState().reset();
  vi.restoreAllMocks();
});

const createFile = async (name: string) =>
  new File([await (await fetch(IMAGE_URL)).blob()], name, { type: 'image/png' });

const open = (userId: string | null) =>
  render(
    <MaterialsLibrary open onOpenChange={() => {}} ImageToolMenuItems={() => null} {...{ userId, onSelectImage }} />,
    { wrapper: TestLanguage },
  );
const tile = (name: string) => page.getByRole('button', { name, exact: true });
const button = tile;

async function choose(name: string, item: string) {
  await tile(name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: item }).click();
}

test('a guest sees the images imported into this browser, without any request to the service', async () => {
  await importFileInPage(await createFile('fox.png'));
  await open(null);
  await expect.element(tile('fox')).toBeVisible();
  expect([page.getByRole('tab').query(), button('Upload images').query()]).toEqual([null, null]);

  await choose('fox', 'Rename');
  await userEvent.fill(page.getByLabelText('Display Name'), 'Red fox');
  await button('Save').click();
  await tile('Red fox').click();
  expect(onSelectImage).toHaveBeenCalledWith(IMAGE_URL, expect.stringMatching(/^local-/), 'uploaded', 'Red fox');
  await choose('Red fox', 'Delete');
  await button('Delete').click();
  await expect.element(page.getByText('No Materials')).toBeVisible();
  expect([await getUploadedImages(), changes]).toEqual([[], []]);
});

test('a signed-in user also sees the images of the account, and changes them there', async () => {
  await importFileInPage(await createFile('fox.png'));
  useSessionStore.getState().setSession(sampleSession('ada'));
  await open('ada');
  await expect.element(page.getByRole('tab', { name: 'All 3' })).toBeVisible();
  const download = [[expect.objectContaining({ id: 'ai_1' })], 'ada'];
  await vi.waitFor(() => expect(syncManager.syncFromCloudResults).toHaveBeenCalledWith(...download));

  await tile('fox').click({ button: 'right' });
  await expect.element(page.getByRole('menuitem', { name: 'Delete' })).toBeVisible();
  expect(page.getByRole('menuitem', { name: 'Rename' }).query()).toBeNull(); // imported by a guest
  await userEvent.keyboard('{Escape}');
  await choose('Rocket', 'Rename');
  await userEvent.fill(page.getByLabelText('Display Name'), 'Comet');
  await button('Save').click();
  await choose('moon.png', 'Delete');
  await button('Delete').click();
  await expect.element(page.getByRole('tab', { name: 'All 2' })).toBeVisible();
  expect(changes).toEqual(['POST /api/materials/rename', 'DELETE /api/upload?id=up_1']);
  // The lists have been reloaded since.
  await expect.element(tile('Comet')).toBeVisible();
});

test("files are added with the browser's own dialog", async () => {
  localStorage.setItem('privacy-cloud-sync', 'false');
  const files = new DataTransfer();
  files.items.add(await createFile('owl.png'));
  files.items.add(new File(['?'], 'broken.png', { type: 'image/png' }));
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    this.files = files.files;
    this.dispatchEvent(new Event('change'));
  });
  useSessionStore.getState().setSession(sampleSession('ada'));
  await open('ada');
  await page.getByRole('tab', { name: /^Uploaded/ }).click();
  await button('Upload images').click();
  await expect.element(tile('owl')).toBeVisible();
  expect(useRefusedImagesStore.getState().refused).toEqual([{ fileName: 'broken.png', reason: 'unknown' }]);
  expect(await getUploadedImages(100, 'bob')).toEqual([]);
});

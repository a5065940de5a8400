// The editor in an ordinary browser: one user's work, and what the next user sees of it.
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { unzipSync } from 'fflate';
import type { FileChooser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ENDLESS_SVGS } from '@/lib/utils/image/testing/sample-files';
import { SITE_START_MS, startWebSite, type WebSite } from './web-page';

let site: WebSite;
let page: Page;
beforeAll(async () => {
  site = await startWebSite();
  page = await site.open();
}, SITE_START_MS);
afterAll(() => site?.close());

const logo = (size: number) => resolve(import.meta.dirname, `../public/logo-${size}.png`);
const header = () => page.getByTestId('editor-header');
const button = (name: string | RegExp) => page.getByRole('button', { name });
const recent = () => page.getByRole('region', { name: 'Recent Materials' }).locator('img');
const results = () => page.locator('[data-tutorial-id="tutorial-ai-generator"] button img');
const preview = () => page.locator('[data-tutorial-id="tutorial-preview-panel"] img');

async function importImage(file: Parameters<FileChooser['setFiles']>[0]): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button('New Creation').click()]);
  await chooser.setFiles(file);
}

async function exportIcons(): Promise<readonly string[]> {
  const [download] = await Promise.all([page.waitForEvent('download'), button('Export Icons').click()]);
  await page.getByText('Icons exported successfully', { exact: true }).waitFor(); // The export is stored by then.
  return Object.keys(unzipSync(readFileSync(await download.path())));
}

async function openHistory(): Promise<void> {
  await header().getByRole('button', { name: 'Export History' }).click();
}

test("imported images, results and exports are kept, and the next user sees only a guest's image", async () => {
  await importImage(logo(256));
  await expect.poll(() => recent().count()).toBe(1);

  await header().getByRole('button', { name: 'Sign In' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Sign up' }).click();
  await dialog.getByLabel('Email').fill('ada@glimbra.example');
  await dialog.getByLabel('Password').fill('Rocket-2026');
  await dialog.getByRole('checkbox').click();
  await dialog.getByRole('button', { name: 'Create Account' }).click();
  await header().getByText('5.00').waitFor();
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });

  await importImage(logo(512));
  await expect.poll(() => recent().count()).toBe(2);
  await page.getByText('Flat', { exact: true }).click();
  await page.getByPlaceholder('Describe the icon you want').fill('a rocket');
  await button(/^Generate/).click();
  await expect.poll(() => results().count()).toBe(2);
  await expect.poll(() => recent().count()).toBe(4);
  await button(/^iOS/).click();
  expect(await exportIcons()).toContain('Assets.xcassets/AppIcon.appiconset/Contents.json');

  await page.reload();
  await expect.poll(() => recent().count()).toBe(4);
  await expect.poll(() => results().count()).toBe(2);
  await openHistory();
  await dialog.getByText('logo-512').click();
  await preview().first().waitFor();
  expect(await button(/^iOS/).getAttribute('aria-pressed')).toBe('true');

  await header()
    .getByRole('button', { name: /5\.00|0\.50/ })
    .click();
  await page.getByRole('menuitem', { name: 'Sign Out' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign Out' }).click(); // The image is in the cloud.
  await header().getByRole('button', { name: 'Sign In' }).click();
  await dialog.getByLabel('Email').fill('free@glimbra.example');
  await dialog.getByLabel('Password').fill('Password1');
  await dialog.getByRole('button', { name: 'Sign In', exact: true }).click();
  await header().getByText('Free').waitFor();
  await expect.poll(() => recent().count()).toBe(1);
  await page.getByText('Ready to create').waitFor(); // No results.
  await openHistory();
  await dialog.getByText('No exports yet').waitFor();
}, 180_000);

test("without a connection, an image can be imported and exported, and a dialog that can't open changes nothing else", async () => {
  const loaded = new Set<string>();
  let isOnline = true;
  let lastLoad = 0;
  // A browser caches the site's code and images, but not those of this preview. This route simulates the cache.
  await site.browser.route(/^(?!.*\/api\/(?!static))/, async (route) => {
    const url = route.request().url();
    if (!isOnline) {
      return loaded.has(url) ? route.fulfill({ response: await route.fetch() }) : route.abort('internetdisconnected');
    }
    loaded.add(url);
    lastLoad = Date.now();
    await route.continue();
  });
  page = await site.open();
  const isCached = () => [...loaded].some((url) => url.includes('/kernels-')) && Date.now() - lastLoad > 3000;
  await expect.poll(isCached, { timeout: 60_000 }).toBe(true);
  isOnline = false;
  await site.browser.setOffline(true);

  await importImage(logo(256));
  await page.getByRole('complementary', { name: 'Style Editor' }).waitFor();
  await button(/^iOS/).click();
  expect(await exportIcons()).toContain('Assets.xcassets/AppIcon.appiconset/Contents.json');
  await openHistory();
  await page.getByText('No connection to Glimbra. Please check your network and try again.', { exact: true }).waitFor();
  expect(await page.getByRole('button', { name: 'Reload' }).count()).toBe(0);
  await preview().first().waitFor();

  isOnline = true;
  await site.browser.setOffline(false);
  await openHistory();
  await page.getByRole('dialog').getByText('logo-256').waitFor();
}, 180_000);

test('an endless SVG is rejected by name, and images that are imported at the same time are accepted', async () => {
  page = await site.openElsewhere();
  const [name = '', text = ''] = Object.entries(ENDLESS_SVGS)[1] ?? [];
  await importImage({ name, mimeType: 'image/svg+xml', buffer: Buffer.from(text) });
  await importImage(logo(256));
  await page.getByText(`${name}: takes too long to draw`, { exact: true }).waitFor();
  await expect.poll(() => recent().count()).toBe(1);
  await importImage(logo(512));
  await expect.poll(() => recent().count()).toBe(2);
});

// Each tab of the account settings with the service, and the settings after a restart.
import { readFileSync } from 'node:fs';
import { delimiter, dirname } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Service, startService } from '@/service';
import { TestClient } from '@/service/testing/client';
import { type App, endApps, eventually, startApp } from './app';
import { startSignedIn } from './signed-in';

let service: Service;
let app: App;
let page: Page;
let openedUrlFile: string;

beforeAll(async () => {
  service = await startService();
  ({ app, page, openedUrlFile } = await startSignedIn(service));
  await page.evaluate(() => localStorage.setItem('glimbra-tutorial-state', '{"completedVersion":1}'));
});
afterAll(async () => {
  await endApps();
  await service.close();
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const shows = (text: string | RegExp) => page.getByText(text).first().waitFor();

async function openSettings(entry = 'Profile Settings'): Promise<Locator> {
  await page.getByTestId('editor-header').getByText('500.00').click();
  await page.getByRole('menuitem', { name: entry }).click();
  const dialog = page.getByRole('dialog');
  await dialog.waitFor();
  return dialog;
}

const openTab = (name: string) => page.getByRole('tab', { name, exact: true }).click();

async function restart(): Promise<void> {
  await app.end();
  const PATH = dirname(openedUrlFile) + delimiter + process.env.PATH;
  app = startApp({ folder: app.folder, env: { GLIMBRA_API_BASE_URL: service.origin, PATH } });
  page = await app.page();
}

test("a new name reaches the account and the host, and a slow service doesn't delay the dialog", async () => {
  service.delay({ path: '/api/user/preferences', ms: 5000 });
  await openSettings();
  const field = page.getByLabel('Display Name');
  const steps = [
    ['Tab', 'Profile'],
    ['ArrowDown', 'Security'],
    ['ArrowUp', 'Profile'],
  ] as const;
  for (const [key, name] of steps) {
    await page.keyboard.press(key);
    await page.locator('[role=tab]:focus', { hasText: name }).waitFor();
  }
  await page.keyboard.press('Tab');
  await page.locator('input:focus').waitFor();
  service.answerNext({ path: '/api/user/profile', status: 400, body: { error: 'This name is taken.' } });
  await field.fill('Paper Lantern');
  await page.keyboard.press('Enter');
  await shows('This name is taken.');
  await page.getByRole('button', { name: 'Save Changes' }).click();
  await shows('Your display name has been updated successfully.');
  await eventually('the host knows the name', () =>
    page.evaluate(async () => (await window.glimbra?.app.getStatus())?.auth.user?.name === 'Paper Lantern'),
  );
});

test('the e-mail address changes through the mailed link, and the tab shows it when the user returns', async () => {
  await openTab('Email');
  await button('Change').click();
  await page.getByLabel('New Email Address').fill('lantern@glimbra.example');
  await page.getByLabel('Confirm with Password').fill('Password1');
  await page.keyboard.press('Enter');
  await shows('Check your new email inbox');
  await fetch(service.outbox().at(-1)?.url ?? '');
  await button('Done').click();
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await page.getByRole('tabpanel', { name: 'Email' }).getByText('lantern@glimbra.example').waitFor();
});

test('privacy settings follow another device; a choice made while the service fails reaches the account later', async () => {
  const otherClient = new TestClient(service.origin);
  await otherClient.signIn('lantern@glimbra.example');
  const setSync = (preferenceValue: string) =>
    otherClient.post('/api/user/preferences', { preferenceName: 'privacy_cloud_sync', preferenceValue });
  const sync = page.getByRole('switch', { name: 'Cloud Sync' });
  for (const isAllowed of [false, true]) {
    await setSync(String(isAllowed));
    await page.keyboard.press('Escape');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await openSettings();
    await openTab('Privacy');
    await expect.poll(() => sync.isChecked()).toBe(isAllowed);
  }
  service.answerNext({ path: '/api/user/preferences', method: 'POST', status: 0 });
  await sync.click();
  await button('Save Preferences').click();
  await shows('Something went wrong');
  const readFlag = () => page.evaluate(() => localStorage.getItem('privacy-cloud-sync'));
  expect(await readFlag()).toBe('false');

  await restart();
  await eventually('the account has got the choice', async () => {
    const { body } = await otherClient.get('/api/user/preferences');
    return JSON.stringify(body).includes('"privacy_cloud_sync":"false"');
  });
  expect(await readFlag()).toBe('false');
});

test('a new language applies at once and after a restart; the tutorial can be restarted from the icon sets', async () => {
  await openSettings();
  await openTab('Language');
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: /Japanese/ }).click();
  await page.getByRole('tab', { name: 'プロフィール' }).waitFor();
  await eventually('the choice is stored', () => page.evaluate(() => document.cookie.includes('glimbra-language=ja')));
  await restart();
  await openSettings('プロフィール設定');
  await page.getByRole('tab').nth(4).click();
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: /English/ }).click();
  await page.getByRole('tab', { name: 'Profile', exact: true }).waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  await button('Iconset').click();
  await openSettings();
  await openTab('About');
  await page.getByRole('link', { name: /^FAQ/ }).click();
  await eventually('the browser opens', () => readFileSync(openedUrlFile, 'utf8') === 'https://glimbra.example/#faq');
  await page.getByRole('button', { name: /^Restart Tutorial/ }).click();
  await shows('Upload Your Image');
  await button('Skip tutorial').click();
});

test('a new password ends all other sessions; signing out this device ends its own', async () => {
  const otherClient = new TestClient(service.origin);
  await otherClient.signIn('lantern@glimbra.example');
  await openSettings();
  await openTab('Security');
  await page.getByRole('button', { name: 'Change Password' }).click();
  await page.getByLabel('Current Password').fill('Password1');
  await page.getByLabel('New Password', { exact: true }).fill('Password2');
  await page.getByLabel('Confirm New Password').fill('Password2');
  await page.keyboard.press('Enter');
  await shows('Your password has been successfully updated.');
  expect((await otherClient.get('/api/subscription')).status).toBe(401);
  await page.getByRole('button', { name: 'Sign out this Desktop app' }).click();
  await button('Sign in with Glimbra').waitFor();
});

test('deleting the account also ends the session', async () => {
  await page.evaluate(() => void window.glimbra?.app.signInWithGlimbra({ initialMode: 'signin' }));
  await eventually('somebody is signed in', async () => {
    service.signIn({ email: 'free@glimbra.example' });
    return page.evaluate(async () => (await window.glimbra?.app.getStatus())?.auth.mode === 'signed-in');
  });
  await page.getByTestId('editor-header').getByRole('button', { name: /^Free/ }).click();
  await page.getByRole('menuitem', { name: 'Profile Settings' }).click();
  await openTab('Account');
  await button('Delete Account').click();
  await page.getByRole('textbox').fill('Free');
  await button('Delete My Account').click();
  await button('Sign in with Glimbra').waitFor();
  expect(await new TestClient(service.origin).signIn('free@glimbra.example').catch(() => null)).toBeNull();
});

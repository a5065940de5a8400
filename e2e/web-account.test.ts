// Accounts in an ordinary browser: several tabs, several people, and a passkey.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { buildPageScript } from './page-script';
import { SITE_START_MS, startWebSite, type WebSite } from './web-page';

let site: WebSite;
let page: Page;
beforeAll(async () => {
  site = await startWebSite();
  page = await site.open();
}, SITE_START_MS);
afterAll(() => site?.close());

const header = (tab: Page) => tab.getByTestId('editor-header');
const account = (name: string, tab = page) => header(tab).getByRole('button', { name: new RegExp(`^${name}`) });
const signInButton = (tab = page) => header(tab).getByRole('button', { name: 'Sign In' });

async function signIn(name: string): Promise<void> {
  await signInButton().click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Email').fill(`${name.toLowerCase()}@glimbra.example`);
  await dialog.getByLabel('Password').fill('Password1');
  await dialog.getByRole('button', { name: 'Sign In', exact: true }).click();
  await account(name).waitFor();
}

async function signOut(name: string): Promise<void> {
  await account(name).click();
  await page.getByRole('menuitem', { name: 'Sign Out' }).click();
  await signInButton().waitFor();
}

test(
  'another tab follows from one account to the next, and shows nothing of the first',
  async () => {
    const other = await site.open();
    await page.bringToFront(); // The other tab stays behind it.
    await signIn('Empty');
    await account('Empty', other).waitFor();
    const picture = other.getByRole('region', { name: 'Recent Materials' }).locator('img');
    await picture.first().waitFor();

    await signOut('Empty');
    await signInButton(other).waitFor();
    await expect.poll(() => picture.count()).toBe(0);
    await signIn('Free');
    await account('Free', other).waitFor();
    await expect.poll(() => picture.count()).toBe(0);
    await other.close();
  },
  SITE_START_MS,
);

test('a passkey lets its owner in again', async () => {
  const devTools = await site.browser.newCDPSession(page);
  await devTools.send('WebAuthn.enable');
  onTestFinished(async () => void (await devTools.send('WebAuthn.disable')));
  await devTools.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  });
  // No screen of the application adds passkeys: the service's own site does.
  await page.evaluate(await buildPageScript('client/account/passkeys.ts'));
  const error = await page.evaluate('probe.addPasskey().then(({ error }) => error)');
  expect(error).toBeNull();
  await signOut('Free');

  await signInButton().click();
  await page.getByRole('button', { name: 'Sign in with Passkey' }).click();
  await account('Free').waitFor();
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});

// Accounts in an ordinary browser: several tabs, several users, a passkey, and images that reach the account late.
import { resolve } from 'node:path';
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
  'another tab follows a change of account, and shows nothing of the first account',
  async () => {
    const otherTab = await site.open();
    await page.bringToFront(); // The other tab stays in the background.
    await signIn('Empty');
    await account('Empty', otherTab).waitFor();
    const images = otherTab.getByRole('region', { name: 'Recent Materials' }).locator('img');
    await images.first().waitFor();

    await signOut('Empty');
    await signInButton(otherTab).waitFor();
    await expect.poll(() => images.count()).toBe(0);
    await signIn('Free');
    await account('Free', otherTab).waitFor();
    await expect.poll(() => images.count()).toBe(0);
    await otherTab.close();
  },
  SITE_START_MS,
);

test('the user can sign in with a passkey', async () => {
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
  // The application has no screen for adding passkeys: the service's own site does that.
  await page.evaluate(await buildPageScript('client/account/passkeys.ts'));
  const error = await page.evaluate('probe.addPasskey().then(({ error }) => error)');
  expect(error).toBeNull();
  await signOut('Free');

  await signInButton().click();
  await page.getByRole('button', { name: 'Sign in with Passkey' }).click();
  await account('Free').waitFor();
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});

// An image can be edited before it is in the account, where it gets another id.
test(
  'an order for an image is found, and not charged again, after the image is uploaded or imported again',
  async () => {
    const { service } = site;
    const page = await site.openElsewhere();
    const dialog = page.getByRole('dialog');
    await page.getByTestId('editor-header').getByRole('button', { name: 'Sign In' }).click();
    await dialog.getByLabel('Email').fill('pro@glimbra.example');
    await dialog.getByLabel('Password').fill('Password1');
    await dialog.getByRole('button', { name: 'Sign In', exact: true }).click();
    await dialog.waitFor({ state: 'detached' });

    const awaitStored = () =>
      page.evaluate(
        () =>
          new Promise<void>((resolve) => window.addEventListener('material-stored', () => resolve(), { once: true })),
      );
    const importImage = async () => {
      const [chooser] = await Promise.all([
        page.waitForEvent('filechooser'),
        page.getByRole('button', { name: 'Upload', exact: true }).click(),
      ]);
      await chooser.setFiles(resolve(import.meta.dirname, '../public/logo-256.png'));
    };
    const isStored = awaitStored();
    service.holdJobs({ hold: true });
    service.delay({ path: '/api/upload/by-hash', ms: 6000 });
    await importImage();
    const upscale = async () => {
      await page.getByRole('button', { name: 'AI Edit' }).first().click();
      await page.getByRole('menuitem', { name: 'Upscale' }).click();
    };
    await upscale();
    await dialog.getByRole('button', { name: /^Upscale/ }).click();
    const listOrders = () => service.requests({ path: '/api/ai/upscale-queue' });
    await expect.poll(() => listOrders().length).toBe(1);
    expect(listOrders()[0]?.body).toMatchObject({ sourceImageId: expect.stringMatching(/^local-/) });
    await dialog.getByRole('button', { name: 'Close' }).click();
    await dialog.waitFor({ state: 'detached' });

    await isStored;
    const isStoredAgain = awaitStored();
    await importImage();
    await isStoredAgain;
    await upscale();
    await dialog.getByRole('button', { name: 'Upscaling...' }).waitFor();
    await service.endJob({ status: 'completed' });
    await dialog.getByText('Upscale Complete').waitFor();
    await dialog.getByRole('button', { name: 'Close' }).click();
    await dialog.waitFor({ state: 'detached' });
  },
  SITE_START_MS,
);

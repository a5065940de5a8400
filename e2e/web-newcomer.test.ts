// A new user's first visit in an ordinary browser: from a guest's logo to an account with all the work.
import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SITE_START_MS, startWebSite, type WebSite } from './web-page';

let site: WebSite;
beforeAll(async () => {
  site = await startWebSite();
}, SITE_START_MS);
afterAll(() => site?.close());

const LOGO = resolve(import.meta.dirname, '../public/logo-256.png');
const PASSWORD = 'Password1';
const header = (page: Page) => page.getByTestId('editor-header');
const dialog = (page: Page) => page.getByRole('dialog');
const ios = (page: Page) => page.getByRole('button', { name: /^iOS/ });
const workspace = (page: Page, name: string) => header(page).getByRole('button', { name, exact: true });
const direction = (page: Page) => page.getByPlaceholder('Style, stroke weight, colors…');
const scale = (page: Page) => page.getByRole('spinbutton', { name: 'Scale', exact: true }).first();

async function typeAccount(page: Page, email: string): Promise<void> {
  await dialog(page).getByLabel('Email').fill(email);
  await dialog(page).getByLabel('Password').fill(PASSWORD);
}

/** Signs up, while the service's response gets lost. */
async function signUp(page: Page, email: string): Promise<void> {
  site.service.answerNext({ path: '/api/auth/sign-up/email', status: 0, afterEffect: true });
  await dialog(page).getByRole('button', { name: 'Sign up' }).click();
  await typeAccount(page, email);
  await dialog(page).getByRole('checkbox').click();
  await dialog(page).getByRole('button', { name: 'Create Account' }).click();
}

async function signInWithProvider(page: Page, email: string): Promise<void> {
  const opening = page.waitForEvent('popup');
  await dialog(page).getByRole('button', { name: 'Continue with Google' }).click();
  const provider = await opening;
  await provider.getByRole('combobox').selectOption(email);
  const closing = provider.waitForEvent('close');
  await provider.getByRole('button', { name: 'Sign in' }).click();
  await closing;
}

test.each([
  ['by e-mail', 'ada@glimbra.example', signUp],
  ['through a provider', 'free@glimbra.example', signInWithProvider],
])(
  'a guest who gets an account %s keeps the work there, even on another machine',
  async (_, email, enter) => {
    const { service } = site;
    service.reset();
    const auth = { emailAndPassword: { enabled: true }, captcha: { enabled: false }, invitation: { required: false } };
    const config = {
      ...auth,
      socialProviders: { google: { enabled: true } },
      email: { configured: true, autoVerify: true },
    };
    service.answerNext({ path: '/api/auth/config', status: 200, body: config });
    const page = await site.openElsewhere();
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      page.getByRole('button', { name: 'New Creation' }).click(),
    ]);
    await chooser.setFiles(LOGO);
    await scale(page).fill('70');
    await ios(page).click();
    await workspace(page, 'Iconset').click();
    await direction(page).fill('Thin lines');

    // The export is made long before the account has its image.
    service.delay({ path: '/api/upload', method: 'POST', ms: 5000 });
    await header(page).getByRole('button', { name: 'Sign In' }).click();
    await enter(page, email);
    await header(page).getByRole('button', { name: 'Sign In' }).waitFor({ state: 'detached' });
    await dialog(page).waitFor({ state: 'detached' });
    expect(await direction(page).inputValue()).toBe('Thin lines');
    await workspace(page, 'App icon').click();
    expect([await scale(page).inputValue(), await ios(page).getAttribute('aria-pressed')]).toEqual(['70', 'true']);
    const [download] = await Promise.all([
      page.waitForEvent('download'),
      page.getByRole('button', { name: 'Export Icons' }).click(),
    ]);
    await download.path();
    await expect
      .poll(() => service.requests({ path: '/api/history' }).some(({ method }) => method === 'POST'), {
        timeout: 30_000,
      })
      .toBe(true);
    await page.close();

    const elsewhere = await site.openElsewhere();
    await header(elsewhere).getByRole('button', { name: 'Sign In' }).click();
    await typeAccount(elsewhere, email);
    await dialog(elsewhere).getByRole('button', { name: 'Sign In', exact: true }).click();
    await elsewhere.getByRole('region', { name: 'Recent Materials' }).locator('img').waitFor();
    await header(elsewhere).getByRole('button', { name: 'Export History' }).click();
    await dialog(elsewhere).getByText('logo-256').click();
    await expect.poll(() => scale(elsewhere).inputValue()).toBe('70');
    expect(await ios(elsewhere).getAttribute('aria-pressed')).toBe('true');
  },
  180_000,
);

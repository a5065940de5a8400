import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { AuthDialog } from './AuthDialog';
import type { TurnstileOptions } from './load-turnstile';

/** Replaces the provider's script. The query that the page appends to the URL ends up in a comment. */
vi.mock('@/config/bot-check', () => ({
  BOT_CHECK_SITE_KEY: 'site-key',
  BOT_CHECK_SCRIPT_URL: `data:text/javascript,${encodeURIComponent(`
    window.widgets = [];
    window.turnstile = {
      render: (container, options) => {
        container.textContent = 'Are you a person?';
        return String(widgets.push(options));
      },
      remove: (id) => { widgets[id - 1] = null; },
    };
    onloadTurnstileCallback(); //`)}`,
}));

declare global {
  interface Window {
    widgets?: readonly (TurnstileOptions | null)[];
  }
}

const getWidgets = () => window.widgets ?? [];

afterEach(() => vi.restoreAllMocks());

test('sends the token of the check with each request, and gives up after three failures', async () => {
  const service = vi.spyOn(window, 'fetch');
  service.mockImplementation(async () => Response.json({ message: 'Invalid email or password' }, { status: 401 }));
  await render(<AuthDialog open onOpenChange={() => {}} />, { wrapper: TestLanguage });
  await page.getByLabelText('Email').fill('ada@glimbra.example');
  await page.getByLabelText('Password', { exact: true }).fill('Password1');
  const signIn = page.getByRole('button', { name: 'Sign In', exact: true });
  await expect.element(page.getByText('Are you a person?')).toBeVisible();
  await expect.element(signIn).toBeDisabled();

  const used = getWidgets().at(-1);
  expect(used).toMatchObject({ sitekey: 'site-key', theme: 'auto', size: 'normal', retry: 'never' });
  used?.callback('proof');
  await signIn.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Invalid email or password');
  expect(service.mock.calls[0]?.[1]?.headers).toMatchObject({ 'x-captcha-response': 'proof' });
  await expect.element(signIn).toBeDisabled();

  const refused = 'Security verification failed. Please try again.';
  const unavailable = 'Security verification is unavailable. Please reopen this dialog or try again later.';
  for (const [index, message] of [refused, refused, unavailable].entries()) {
    await expect.poll(() => getWidgets().length).toBe(index + 2);
    getWidgets().at(-1)?.['error-callback']();
    await expect.element(page.getByRole('alert')).toHaveTextContent(message);
  }
  expect(getWidgets()).toHaveLength(4);
});

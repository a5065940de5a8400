// Buying credits: in the application, in the browser, and back by a link.
import { readFileSync, rmSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Service, startService } from '@/service';
import { endApps, eventually, startApp } from './app';
import { startSignedIn } from './signed-in';

let service: Service;
beforeAll(async () => {
  service = await startService();
});
afterAll(async () => {
  await endApps();
  await service.close();
});

test('credits bought in the browser appear in the header, history and dialog, however the user returns', async () => {
  const { app, page, openedUrlFile } = await startSignedIn(service);
  const openMenu = async (balance: string, item: RegExp) => {
    await page.getByTestId('editor-header').getByText(balance).click();
    await page.getByRole('menuitem', { name: item }).click();
  };
  /** Starts a purchase in the editor, and resolves to its checkout id. */
  const buy = async (balance: string) => {
    await openMenu(balance, /^Top up credits/);
    await page.getByRole('button', { name: /200\.00/ }).click();
    await page.getByRole('button', { name: 'Continue to Checkout' }).click();
    const url = new URL(await eventually('the browser opens', () => readFileSync(openedUrlFile, 'utf8')));
    rmSync(openedUrlFile);
    return url.searchParams.get('checkout_id') ?? '';
  };
  // Paid while the application waits.
  const first = await buy('500.00');
  await page.getByText('Verifying payment...').waitFor();
  service.pay({ checkoutId: first, outcome: 'paid', packageId: 'CREDITS_200' });
  await page.getByText('240 credits have been successfully added to your account.').waitFor();
  await page.getByRole('button', { name: 'Start Creating' }).click();

  // A second purchase of the same package isn't taken for the first. This time, the user closes the payment check and
  // returns by the link.
  const second = await buy('740.00');
  expect(second).not.toBe(first);
  await page.getByText('Verifying payment...').waitFor();
  await page.keyboard.press('Escape');
  service.pay({ checkoutId: second, outcome: 'paid', packageId: 'CREDITS_200' });
  const link = `glimbra://open?kind=credits&checkout_id=${second}`;
  await startApp({ folder: app.folder, args: [link] }).exited;
  await page.getByText('240 credits have been successfully added to your account.').waitFor();
  await page.getByRole('button', { name: 'Start Creating' }).click();
  await openMenu('980.00', /^Credits/);
  const credits = page.getByRole('dialog', { name: 'Credits' });
  await credits.getByText('980.00').first().waitFor();
  await expect.poll(() => credits.getByText('Top Up').count()).toBeGreaterThan(1);
});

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

test('credits bought in the browser arrive in header, history and dialog, however the user comes back', async () => {
  const { app, page, openedAddress } = await startSignedIn(service);
  const buy = async () => {
    await page.getByRole('button', { name: 'Continue to Checkout' }).click();
    const address = new URL(await eventually('the browser opens', () => readFileSync(openedAddress, 'utf8')));
    rmSync(openedAddress);
    return address.searchParams.get('checkout_id') ?? '';
  };
  await page.getByTestId('editor-header').getByText('500.00').click();
  await page
    .getByRole('menuitem', { name: /credits/i })
    .first()
    .click();
  await page.getByRole('button', { name: /200\.00/ }).click();

  // Paid while the application waits.
  const first = await buy();
  await page.getByText('Verifying payment...').waitFor();
  service.pay({ checkoutId: first, outcome: 'paid', packageId: 'CREDITS_200' });
  await page.getByText('240 credits have been successfully added to your account.').waitFor();
  await page.getByRole('button', { name: 'Start Creating' }).click();
  await page.getByTestId('editor-header').getByText('740.00').waitFor({ state: 'attached' });

  // The same package again isn't taken for the first; this time the user closes the check and comes back by the link.
  const second = await buy();
  expect(second).not.toBe(first);
  await page.getByText('Verifying payment...').waitFor();
  await page.keyboard.press('Escape');
  service.pay({ checkoutId: second, outcome: 'paid', packageId: 'CREDITS_200' });
  const link = `glimbra://open?kind=credits&checkout_id=${second}`;
  await startApp({ folder: app.folder, args: [link] }).exited;
  await page.getByText('240 credits have been successfully added to your account.').waitFor();
  await page.getByRole('button', { name: 'Start Creating' }).click();
  await page.getByRole('dialog', { name: 'Buy One-Time Credits' }).getByRole('button', { name: 'Close' }).click();
  const credits = page.getByRole('dialog', { name: 'Credits' });
  await credits.getByText('980.00').first().waitFor();
  await expect.poll(() => credits.getByText('Top Up').count()).toBeGreaterThan(1);
});

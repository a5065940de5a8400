// In an ordinary browser, an image can be worked on before the account has it. Then it gets another id.
import { resolve } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SITE_START_MS, startWebSite, type WebSite } from './web-page';

let site: WebSite;
beforeAll(async () => {
  site = await startWebSite();
}, SITE_START_MS);
afterAll(() => site?.close());

test(
  'what was ordered for an image is found, and not sold again, once the account has the image, also when it comes again',
  async () => {
    const { service } = site;
    const page = await site.open();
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
    const bring = async () => {
      const [chooser] = await Promise.all([
        page.waitForEvent('filechooser'),
        page.getByRole('button', { name: 'Upload', exact: true }).click(),
      ]);
      await chooser.setFiles(resolve(import.meta.dirname, '../public/logo-256.png'));
    };
    const isStored = awaitStored();
    service.holdJobs({ hold: true });
    service.delay({ path: '/api/upload/by-hash', ms: 6000 });
    await bring();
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
    await bring();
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

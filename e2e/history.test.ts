// Exports and images of an account on a device that has none of them yet.
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { answerDialog } from '@/desktop/shell/testing/screen';
import { type Service, startService } from '@/service';
import { endApps, eventually } from './app';
import { startSignedIn } from './signed-in';

const folder = mkdtempSync(join(tmpdir(), 'glimbra history '));
let service: Service;
beforeAll(async () => {
  service = await startService();
});
afterAll(async () => {
  await endApps();
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

test('an export is restored with its image from the cloud, and the image can be saved as a file', async () => {
  // Delays the sync, which would otherwise download both by itself.
  service.delay({ path: '/api/materials/all', ms: 60_000, times: 9 });
  const { page } = await startSignedIn(service, 'pro@glimbra.example', {
    env: { HOME: folder, DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' }, // zenity shows the dialogs
  });
  await page.getByRole('button', { name: 'Export History' }).first().click();
  await page.getByRole('button', { name: /^wallet icons/ }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'iOS', pressed: true }).waitFor();
  await page.getByRole('button', { name: 'Android', pressed: true }).waitFor();

  const strip = page.getByRole('region', { name: 'Recent Materials' });
  const current = strip.locator('[aria-pressed=true]');
  await current.click({ button: 'right' });
  const saving = page
    .getByRole('menuitem', { name: 'Download' })
    .click()
    .then(() => eventually('the file is there', () => readdirSync(folder).some((name) => name.endsWith('.png'))));
  await answerDialog('', saving, 'Return');
  const [name = ''] = readdirSync(folder).filter((file) => file.endsWith('.png'));
  expect(await sharp(readFileSync(join(folder, name))).metadata()).toMatchObject({ width: 256, format: 'png' });
});

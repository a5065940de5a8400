// Removes an image's background: downloads the neural networks, runs them in the real engine, and saves the result.
import { createReadStream, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ensureModelFiles } from '../scripts/models/model-files';
import { endApps, eventually, startApp } from './app';
import { dropFile, enterAsGuest } from './user';

/** On a busy machine, a step that otherwise takes two seconds can take half a minute. */
const LONG_TIMEOUT = { timeout: 180_000 };

const imageFolder = mkdtempSync(join(tmpdir(), 'glimbra pictures '));
let modelFolder = '';
let isCuttingOff = true;
/** Serves the model files, and cuts off the connection while `isCuttingOff`. */
const fileHost = createServer((request, response) => {
  const file = createReadStream(join(modelFolder, request.url ?? ''));
  file.on('data', () => {
    if (isCuttingOff && file.bytesRead > 50_000_000) response.destroy();
  });
  file.pipe(response);
});

let page: Page;

beforeAll(async () => {
  modelFolder = await ensureModelFiles();
  await new Promise<void>((resolve) => fileHost.listen(0, '127.0.0.1', resolve));
  const face =
    '<svg width="600" height="600"><path d="M0 0h600v600H0z" fill="#fff"/><circle cx="300" cy="300" r="200" fill="#f80"/></svg>';
  await sharp(Buffer.from(face)).png().toFile(join(imageFolder, 'Sun.png'));
  const app = startApp({
    env: { GLIMBRA_MODEL_BASE_URL: `http://127.0.0.1:${(fileHost.address() as AddressInfo).port}` },
  });
  page = await app.page();
});
afterAll(async () => {
  await endApps();
  fileHost.close();
  rmSync(imageFolder, { recursive: true, force: true });
});

const click = (name: string | RegExp) => page.getByRole('button', { name }).click();
const closeDialog = () => page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();

/** Evaluates to the bytes of the newest material, or to null until that is the edited image. */
const READ_RESULT = `(async () => {
  const [{ id, displayName }] = await glimbra.materials.list();
  if (!displayName.startsWith('edited-')) return null;
  const file = await fetch('/glimbra-local/material/' + id);
  return [...new Uint8Array(await file.arrayBuffer())];
})()`;

/** Opens the dialog for the editor's image, and starts. */
async function removeBackground(): Promise<void> {
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await click('Remove Background');
}

test('an interrupted download is resumed, and later runs need no network', async () => {
  await enterAsGuest(page);
  await dropFile(page, join(imageFolder, 'Sun.png'));

  await removeBackground();
  await page.getByText('Failed to remove background', { exact: true }).waitFor(LONG_TIMEOUT);
  isCuttingOff = false;
  await click('Remove Background');
  // Checked in each frame, because `waitFor` checks too seldom for a text that comes and goes.
  await page.waitForFunction(() => document.body.textContent.includes('Processing'), null, LONG_TIMEOUT);
  await closeDialog();
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  fileHost.close();
  fileHost.closeAllConnections();
  await removeBackground();
  await page.getByText('Background removed', { exact: true }).waitFor(LONG_TIMEOUT);
  await click('Save as New Material');
  const saved = await eventually('the result is stored', () => page.evaluate<readonly number[] | null>(READ_RESULT));
  const { data, info } = await sharp(Uint8Array.from(saved)).raw().toBuffer({ resolveWithObject: true });
  const read = (x: number, y: number) => [...data.subarray((y * info.width + x) * 4, (y * info.width + x + 1) * 4)];
  expect(info).toMatchObject({ width: 600, height: 600, channels: 4 });
  expect(read(10, 10)[3]).toBe(0);
  expect(read(300, 300)).toEqual([255, 136, 0, 255]);
}, 600_000);

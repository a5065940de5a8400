// Edits an image on this device, from each menu that offers it, and checks the new material in the store.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { endApps, eventually, startApp } from './app';
import { dropFile, enterAsGuest } from './user';

/**
 * Both tests share one page of one running application, and their order matters. The first drops
 * an image, edits it from the toolbar and saves a copy; the second opens that copy from the
 * context menu and edits it again. Each then fetches the newest material back from the store and
 * checks raw pixels, so a dialog that merely looks right isn't enough. The expected counts, 2 and
 * then 3, carry over from one test to the next.
 */
const imageFolder = mkdtempSync(join(tmpdir(), 'glimbra pictures '));
let page: Page;

beforeAll(async () => {
  const kite =
    '<svg width="600" height="400"><path fill="#08c" d="M0 0h600v400H0z"/><path fill="#f80" d="M200 100h200v200H200z"/></svg>';
  await sharp(Buffer.from(kite)).png().toFile(join(imageFolder, 'Kite.png'));
  page = await startApp().page();
});
afterAll(async () => {
  await endApps();
  rmSync(imageFolder, { recursive: true, force: true });
});

const click = (name: string) => page.getByRole('button', { name, exact: true }).click();

/** Resolves to the newest material once there are `count` materials. */
async function readNewest(count: number) {
  // The code is passed as a string, so `count` is written into it before it reaches the page. It
  // gives null until the count matches, so that a list read too early isn't taken for the saved
  // image.
  const read = `(async () => {
    const materials = await glimbra.materials.list();
    if (materials.length !== ${count}) return null;
    const file = await fetch('/glimbra-local/material/' + materials[0].id);
    return { name: materials[0].originalName, bytes: [...new Uint8Array(await file.arrayBuffer())] };
  })()`;
  const { name, bytes } = await eventually('the edited image is stored', () =>
    page.evaluate<{ name: string; bytes: number[] } | null>(read),
  );
  const { data, info } = await sharp(Buffer.from(bytes)).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  // There are four bytes per pixel, which `ensureAlpha` guarantees, row after row. In an image 320
  // wide, pixel (5, 5) starts at byte 4 * (5 * 320 + 5) = 6420.
  const readPixel = (x: number, y: number) => [...data.subarray(4 * (y * info.width + x)).subarray(0, 4)];
  return { name, width: info.width, height: info.height, readPixel };
}

test('from the toolbar: crops an image, erases a colour, and saves the result', async () => {
  await enterAsGuest(page);
  await dropFile(page, join(imageFolder, 'Kite.png'));
  await click('Edit');
  await click('Crop');
  await click('Apply Crop');
  await click('Magic Eraser');
  await page
    .locator('[role=dialog] canvas')
    .last()
    .click({ position: { x: 30, y: 30 } });
  const isCornerClear = `document.querySelector('[role=dialog] canvas').getContext('2d').getImageData(5, 5, 1, 1).data[3] === 0`;
  await eventually('the colour is erased', () => page.evaluate<boolean>(isCornerClear));
  // Undoes the erasure and redoes it. The corner must be clear in the saved file, so the redo has
  // to bring the erasure back.
  await click('Undo (Ctrl+Z)');
  await page.keyboard.press('Control+Shift+Z');
  await click('Done');
  await click('Save as New Material');
  const { name, width, height, readPixel } = await readNewest(2);
  expect(name).toMatch(/^edited-\d+\.png$/);
  // `#f80` is 255, 136, 0. The orange square lies in the middle of the drawing, so it still covers
  // the middle of the cropped image.
  expect([width, height, readPixel(5, 5), readPixel(160, 160)]).toEqual([320, 320, [0, 0, 0, 0], [255, 136, 0, 255]]);
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

test('from the context menu: edits the image that was saved last', async () => {
  await page.locator('[data-preview-stage]').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Edit', exact: true }).click();
  // Without saturation, red, green and blue are equal in each pixel. The corner must stay clear,
  // which also shows that the edit started from the previous result.
  await page.getByRole('spinbutton', { name: 'Saturation' }).fill('0');
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await click('Save');
  const { width, readPixel } = await readNewest(3);
  const [red, green, blue] = readPixel(160, 160);
  expect([width, red === green && green === blue, readPixel(5, 5)[3]]).toEqual([320, true, 0]);
});

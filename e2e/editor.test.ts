// A new user's way from the first start to icon files in the project's folder.
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { answerDialog } from '@/desktop/shell/testing/screen';
import { type App, endApps, eventually, startApp } from './app';
import { dropFile, enterAsNewcomer } from './user';

/**
 * The first test takes a dropped image through styling, undo, saving and export, with the system's
 * own dialogs writing into a temporary project folder. The second restarts the application on the
 * same data folder and restores that work from the export history, so it depends on the first.
 * Colours are read from pixels, both in screenshots of the preview and in exported icons. Red is
 * the colour to follow: it is set first, comes back by undo, and must then appear in the icons and
 * after the restart.
 */
const imageFolder = mkdtempSync(join(tmpdir(), 'glimbra pictures '));
/** The user's home, so that all dialogs open here. */
const project = mkdtempSync(join(tmpdir(), 'glimbra kite '));
// Without D-Bus, there is no portal, and zenity shows the dialogs.
const env = { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere', HOME: project };

const RED = '#e02020';
const GREEN = '#20a040';

let app: App;
let page: Page;

beforeAll(async () => {
  // A white diamond on a clear ground. It spans 140 to 460 of 600 across, so the background colour
  // stays visible at both sides.
  const kite = '<svg width="600" height="600"><path d="M300 120 460 300 300 480 140 300z" fill="#fff"/></svg>';
  await sharp(Buffer.from(kite)).png().toFile(join(imageFolder, 'Kite.png'));
  app = startApp({ env });
  page = await app.page();
});
afterAll(async () => {
  await endApps();
  for (const folder of [project, imageFolder]) rmSync(folder, { recursive: true, force: true });
});

const click = (name: string | RegExp) => page.getByRole('button', { name }).click();

async function setBackground(color: string): Promise<void> {
  await click(/^Color: /);
  // The field takes the alpha value too, and `ff` makes the colour opaque, so the preview can show
  // exactly this colour.
  await page.getByRole('textbox', { name: 'Color Code' }).fill(`${color}ff`);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
}

/** Reads the colour at the left edge, where the kite doesn't cover the background. */
async function readBackground(image: Buffer): Promise<string> {
  const { data, info } = await sharp(image).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  // The offset of the pixel in the middle row, a twentieth of the width from the left. In an icon
  // of 1024 by 1024 with three channels, that is (512 * 1024 + 51) * 3 = 1573017.
  const start = (Math.floor(info.height / 2) * info.width + Math.floor(info.width / 20)) * info.channels;
  return `#${data.subarray(start, start + 3).toString('hex')}`;
}

const previewShows = (color: string) =>
  eventually(`the preview shows ${color}`, async () => {
    const screenshot = await page.locator('[data-preview-stage]').screenshot();
    return (await readBackground(screenshot)) === color;
  });

/**
 * Gives undefined as long as the dialog hasn't led to a saved file, which lets the caller wait for
 * it.
 */
const findEdit = () => readdirSync(project).find((name) => /^Kite.*\.glimbra$/.test(name));

test('a guest styles a dropped image, undoes a mistake, and exports the icons into the project', async () => {
  await enterAsNewcomer(page);
  await page.getByText('No Preview Available').waitFor();

  await dropFile(page, join(imageFolder, 'Kite.png'));
  await setBackground(RED);
  await previewShows(RED);
  await setBackground(GREEN);
  await previewShows(GREEN);
  // One undo has to take back the whole change from red to green, not a part of it.
  await page.keyboard.press('Control+z');
  await previewShows(RED);

  await click('Open Edit');
  await page.getByRole('menuitem', { name: 'Save Edit' }).click();
  await answerDialog('Save', eventually('the edit is saved', findEdit), 'Return');

  for (const platform of ['iOS 15 sizes', 'Web 9 sizes']) await click(platform);
  await click('Export Icons');
  // Starts to wait for the message before the dialog is answered, so that it can't come and go
  // unnoticed.
  const exported = page.getByText('Icons exported successfully', { exact: true }).waitFor();
  await answerDialog('Choose Export Folder', exported, 'Return');

  const icons = join(project, 'Assets.xcassets/AppIcon.appiconset');
  const { images } = JSON.parse(readFileSync(join(icons, 'Contents.json'), 'utf8'));
  expect(images.length).toBeGreaterThan(10);
  for (const { filename, size, scale } of images) {
    const icon = readFileSync(join(icons, filename));
    // Both parsers stop at the first character that isn't part of a number, so a size of
    // "83.5x83.5" at scale "2x" gives 83.5 * 2 = 167 pixels.
    const edge = Number.parseFloat(size) * Number.parseInt(scale, 10);
    expect(await sharp(icon).metadata(), filename).toMatchObject({ width: edge, height: edge });
  }
  expect(await readBackground(readFileSync(join(icons, 'Icon-App-1024x1024@1x.png')))).toBe(RED);
  expect(readdirSync(project, { recursive: true })).toContain('web/favicon.ico');
});

test('after a restart, the guest is still known, and the export history restores the work', async () => {
  await app.end();
  // The same folder keeps the guest's data. The shared `page` is replaced because the helpers
  // above read it at each call.
  page = await startApp({ env, folder: app.folder }).page();
  await click('Export History');
  await page.getByRole('dialog').getByRole('button', { name: /^Kite/ }).click();
  await previewShows(RED);
  // The history must restore the chosen platforms as well as the style.
  await page.getByRole('button', { name: 'iOS', pressed: true }).waitFor();
});

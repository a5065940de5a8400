// Exports an icon set in every format, and reads the archives with other programs.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { answerDialog } from '@/desktop/shell/testing/screen';
import { type Service, startService } from '@/service';
import { endApps } from './app';
import { startSignedIn } from './signed-in';

const home = mkdtempSync(join(tmpdir(), 'glimbra export '));
let service: Service;
let page: Page;

beforeAll(async () => {
  service = await startService();
  const env = { HOME: home, DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' }; // zenity shows the dialogs
  ({ page } = await startSignedIn(service, undefined, { env }));
  await page.getByRole('button', { name: 'Iconset', exact: true }).click();
  await page.getByText('Essentials', { exact: true }).first().click();
  await page.getByText('20 selected').waitFor();
});
afterAll(async () => {
  await endApps();
  await service.close();
  rmSync(home, { recursive: true, force: true });
});

const SIDES = [24, 48, 72];

test.each([
  ['PNG + APNG', 'png', { png: 60 }],
  ['WebP', 'webp', { webp: 60 }],
  ['AVIF', 'avif', { avif: 60 }],
  ['SVG + PNG + sprite', 'svg', { png: 60, svg: 21 }],
  ['PNG sprite', 'sprite-png', { png: 3 }],
  ['SVG sprite', 'sprite-svg', { svg: 1 }],
  ['Iconfont + SVG + PNG', 'font', { png: 60, svg: 21, ttf: 1, woff: 1 }],
])('an icon set is exported as %s', async (label, format, expected) => {
  await page.getByRole('combobox', { name: 'Export format' }).click();
  await page.getByRole('option', { name: label, exact: true }).click();
  await page.getByRole('button', { name: 'Download ZIP' }).click();
  const isDone = page.getByRole('button', { name: 'Download ZIP' }).waitFor({ timeout: 55_000 });
  await answerDialog('', isDone, 'Return');
  const files = Object.entries(unzipSync(readFileSync(join(home, `Essentials-${format}.zip`))));
  const endsWith = (ending: string) => files.filter(([name]) => name.endsWith(`.${ending}`)).length;
  expect(Object.fromEntries(Object.keys(expected).map((ending) => [ending, endsWith(ending)]))).toEqual(expected);
  for (const [name, data] of files) {
    // Sprites of SVG symbols have no size.
    if (!/\.(png|webp|avif)$|icon-.*\.svg$/.test(name)) continue;
    const { width = 0, height } = await sharp(data).metadata();
    if (name.includes('icon-')) expect([name, SIDES.includes(width), height]).toEqual([name, true, width]);
  }
});

// Two copies of the application on one account, of which one dies in the middle of an upload.
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { type Service, startService } from '@/service';
import { type App, endApps, eventually, startApp } from './app';

let service: Service;
/** In place of the browser in which one signs in. */
const programs = mkdtempSync(join(tmpdir(), 'glimbra-programs-'));

beforeAll(async () => {
  writeFileSync(join(programs, 'xdg-open'), '#!/bin/sh\nexit 0\n');
  chmodSync(join(programs, 'xdg-open'), 0o755);
  service = await startService();
});
afterAll(async () => {
  await endApps();
  await service.close();
  rmSync(programs, { recursive: true });
});

const start = (folder?: string) =>
  startApp({ folder, env: { GLIMBRA_API_BASE_URL: service.origin, PATH: `${programs}:${process.env.PATH}` } });

async function signIn(page: Page): Promise<void> {
  await page.evaluate(() => window.glimbra?.app.signInWithGlimbra({ initialMode: 'signin' }));
  await eventually('somebody is signed in', () => {
    service.signIn({ email: 'free@glimbra.example' });
    return page.evaluate(async () => (await window.glimbra?.app.getStatus())?.auth.mode === 'signed-in');
  });
}

const list = (page: Page): Promise<readonly DesktopMaterial[]> =>
  page.evaluate(async () => (await window.glimbra?.materials.list()) ?? []);

/** Each start of the page brings one sync. */
async function waitForSync(page: Page): Promise<void> {
  await eventually('the sync is complete', () =>
    page.evaluate(async () => (await window.glimbra?.sync.getState())?.phase === 'complete'),
  );
}

async function syncAgain(page: Page): Promise<void> {
  await page.evaluate(() => window.glimbra?.sync.resetState());
  await page.reload();
  await waitForSync(page);
}

test('an image whose upload was cut off by the end of the application is in the account once, and on both devices', async () => {
  const desk: App = start();
  const page = await desk.page();
  await signIn(page);
  await waitForSync(page);
  await page.evaluate(async () => {
    const data = new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"/>');
    await window.glimbra?.materials.importBytes({ data, fileName: 'boat.svg', mimeType: 'image/svg+xml' });
  });
  service.delay({ path: '/api/upload', ms: 1000 });
  await page.evaluate(() => window.glimbra?.sync.resetState());
  await page.reload();
  await eventually('the upload runs', () => service.requests({ path: '/api/upload' }).length > 0);
  desk.signal('SIGKILL');
  await desk.exited;

  const again = await start(desk.folder).page();
  await waitForSync(again);
  const laptop = await start().page();
  await signIn(laptop);
  await waitForSync(laptop);
  await syncAgain(again);
  const [here, there] = [await list(again), await list(laptop)];
  expect(here).toMatchObject([{ displayName: 'boat', syncStatus: 'synced' }]);
  expect(there.map(({ remoteId }) => remoteId)).toEqual(here.map(({ remoteId }) => remoteId));
}, 120_000);

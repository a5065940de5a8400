// Two instances of the application use one account, and one of them is killed during an upload.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { type Service, startService } from '@/service';
import { endApps, eventually, startApp } from './app';
import { startSignedIn } from './signed-in';

/**
 * An instance imports an image and is killed while the upload runs, then starts again on the same
 * data folder. A second instance, signed in to the same account, shows what the account really
 * contains. Both are compared by remote ids, so a second copy from the repeated upload would show
 * up in either list.
 */
const USER = 'free@glimbra.example';
let service: Service;

beforeAll(async () => {
  service = await startService();
});
afterAll(async () => {
  await endApps();
  await service.close();
});

const list = (page: Page): Promise<readonly DesktopMaterial[]> =>
  page.evaluate(async () => (await window.glimbra?.materials.list()) ?? []);

/** Each load of the page starts a sync. */
async function waitForSync(page: Page): Promise<void> {
  await eventually('the sync is complete', () =>
    page.evaluate(async () => (await window.glimbra?.sync.getState())?.phase === 'complete'),
  );
}

async function syncAgain(page: Page): Promise<void> {
  // Resets the state before the reload, so that the wait is for the new sync and not met by the
  // result of the last one.
  await page.evaluate(() => window.glimbra?.sync.resetState());
  await page.reload();
  await waitForSync(page);
}

test('an image whose upload is interrupted by a crash ends up in the account only once, and on both devices', async () => {
  const { app: desk, page } = await startSignedIn(service, USER);
  await waitForSync(page);
  await page.evaluate(async () => {
    const data = new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"/>');
    await window.glimbra?.materials.importBytes({ data, fileName: 'boat.svg', mimeType: 'image/svg+xml' });
  });
  // Holds the response back for a second, which leaves time to kill the application between the
  // request and its answer.
  service.delay({ path: '/api/upload', method: 'POST', ms: 1000 });
  await page.evaluate(() => window.glimbra?.sync.resetState());
  await page.reload();
  await eventually('the upload runs', () =>
    service.requests({ path: '/api/upload' }).some(({ method }) => method === 'POST'),
  );
  // A process can't handle SIGKILL, so the application gets no chance to finish or tidy up. Its
  // exit is awaited because the next instance uses the same folder.
  desk.signal('SIGKILL');
  await desk.exited;

  const again = await startApp({ folder: desk.folder, env: { GLIMBRA_API_BASE_URL: service.origin } }).page();
  await waitForSync(again);
  const { page: laptop } = await startSignedIn(service, USER);
  await waitForSync(laptop);
  // Syncs the first device once more, after the second has synced, so that its list is up to date
  // with the account.
  await syncAgain(again);
  const [here, there] = [await list(again), await list(laptop)];
  expect(here).toMatchObject([{ displayName: 'boat', syncStatus: 'synced' }]);
  // `toMatchObject` also compares the length of an array, so `here` has exactly one material, and
  // `there` must have the same one.
  expect(there.map(({ remoteId }) => remoteId)).toEqual(here.map(({ remoteId }) => remoteId));
}, 120_000);

// The host's life as a user sees it: on a real screen, with a window manager.
import { afterEach, expect, it } from 'vitest';
import { endApps, startApp } from './app';

afterEach(endApps);

it('opens its window, and ends in order', async () => {
  const app = startApp();
  const page = await app.page();
  expect(await page.evaluate(() => window.glimbra?.app.getStatus())).toMatchObject({ isPackaged: true });
  expect(await app.end()).toBe(0);
});

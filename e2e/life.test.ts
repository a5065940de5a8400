// The application's life as a user sees it: on a real screen with a window manager and a panel, and without them.
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { findBrowser } from '@/desktop/shell/find-browser.mjs';
import { startBus, type TestBus } from '@/desktop/shell/testing/bus';
import { click, openMenu, startPanel } from '@/desktop/shell/testing/panel';
import { answerDialog, pressInWindow, startScreen, windowsOnScreen } from '@/desktop/shell/testing/screen';
import { type App, type AppOptions, endApps, eventually, startApp } from './app';

let bus: TestBus;
let panel: Awaited<ReturnType<typeof startPanel>>;

beforeAll(async () => {
  bus = await startBus();
  process.env.DBUS_SESSION_BUS_ADDRESS = bus.address; // the applications under test use it as well
  panel = await startPanel();
});

afterAll(async () => {
  panel.bus.close();
  await bus.close();
});

afterEach(async () => {
  await endApps();
  panel.items.length = 0;
});

const countWindows = async (count: number) =>
  eventually(`there are ${count} windows`, async () => (await windowsOnScreen()).length === count);

async function clickInTray(label: string): Promise<void> {
  const item = await eventually('there is an icon in the tray', () => panel.items[0]);
  const entry = (await openMenu(panel.bus, item)).find((menuItem) => menuItem.label === label);
  if (!entry) throw new Error(`The tray's menu has no "${label}".`);
  await click(panel.bus, item, entry.id);
}

/** Starts a second process, which exits at once. */
async function startAgain({ folder }: App, options: AppOptions = {}): Promise<void> {
  const second = startApp({ ...options, folder });
  expect(await second.exited).toBe(0);
}

it('opens, hides in the tray when it is closed, and reappears for a link', async () => {
  const app = startApp();
  const page = await app.page();
  expect(await page.evaluate(() => window.glimbra?.app.getStatus())).toMatchObject({ isPackaged: true });
  await countWindows(1);
  await eventually('there is an icon in the tray', () => panel.items[0]);
  await pressInWindow('alt+F4');
  await countWindows(0);

  await startAgain(app, { args: ['glimbra://open?kind=credits&checkout_id=ch_1'] });
  await countWindows(1);
  const paymentReturn = await page.evaluate(() => window.glimbra?.app.consumePendingPaymentReturn());
  expect(paymentReturn).toEqual({ kind: 'credits', checkoutId: 'ch_1' });

  await clickInTray('Hide Window');
  await countWindows(0);
  await clickInTray('Open Glimbra');
  await countWindows(1);
  await clickInTray('Exit Glimbra');
  expect(await app.exited).toBe(0);
});

it('quits properly when a page requests it, and loses no stored data', async () => {
  const app = startApp();
  const page = await app.page();
  await page.evaluate(() => {
    localStorage.setItem('last', 'words');
    window.onbeforeunload = () => 'unsaved';
    window.glimbra?.app.quit();
  });
  expect(await app.exited).toBe(0);
  const next = await startApp({ folder: app.folder }).page();
  expect(await next.evaluate(() => localStorage.getItem('last'))).toBe('words');
});

it('starts in the background, and opens its window when it is started again', async () => {
  const app = startApp({ args: ['--background'] });
  await eventually('there is an icon in the tray', () => panel.items[0]);
  expect(await app.hasWindow()).toBe(false);
  await startAgain(app);
  await app.page();
  await countWindows(1);
});

it('closes a hidden window after a while, but not while it has unsaved work', async () => {
  const app = startApp({ env: { GLIMBRA_DESKTOP_HIDDEN_WINDOW_IDLE_MS: '10000' } });
  const page = await app.page();
  await page.evaluate(() => {
    window.onbeforeunload = () => 'unsaved';
  });
  await clickInTray('Hide Window');
  await new Promise((resolve) => setTimeout(resolve, 12_000));
  expect(await app.hasWindow()).toBe(true);
  await page.evaluate(() => {
    window.onbeforeunload = null;
  });
  await eventually('the window is gone', async () => !(await app.hasWindow()));
  await clickInTray('Open Glimbra');
  await app.page();
  await countWindows(1);
});

it('opens on the desktop from which it is started again, even if the first start had none', async () => {
  const app = startApp({ args: ['--background'], env: { DISPLAY: undefined, DBUS_SESSION_BUS_ADDRESS: undefined } });
  await eventually('it runs', () => existsSync(join(app.folder, 'glimbra-desktop.sqlite')));
  await startAgain(app);
  await countWindows(1);
  await eventually('there is an icon in the tray', () => panel.items[0]);
});

it('moves to the screen on which it is started again, as for a remote session, and back', async () => {
  const home = process.env.DISPLAY;
  const endScreen = await startScreen();
  const app = startApp({ env: { DISPLAY: home } });
  await eventually('it takes other starts', () => existsSync(join(app.folder, 'instance.json')));
  await startAgain(app); // while its window is still opening on the other screen
  await countWindows(1);
  process.env.DISPLAY = home;
  await countWindows(0);
  await startAgain(app);
  await countWindows(1);
  await endScreen();
});

it('offers to end an instance that hangs', async () => {
  const hanging = startApp();
  await hanging.page();
  hanging.signal('SIGSTOP');
  const next = startApp({ folder: hanging.folder });
  // "Cancel" has the focus.
  await answerDialog('', hanging.exited, 'Right', 'Return');
  await next.page();
}, 120_000); // the hanging instance has 20 s to respond

it('serves its page without a display, and ends when it is told to', async () => {
  const app = startApp({ env: { DISPLAY: undefined, DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' } });
  const page = await app.page();
  expect(await page.evaluate(() => window.glimbra?.app.getStatus())).toMatchObject({ platform: 'linux' });
  expect(app.output).toMatch(/^No display found\. Glimbra is running without a window\.\n/); // other messages may follow
  expect(await app.end()).toBe(0);
});

/** In this data folder, a file takes the place of the folder for the window's engine. */
const blockedFolder = mkdtempSync(join(tmpdir(), 'glimbra-blocked-'));
writeFileSync(join(blockedFolder, 'engine'), '');
afterAll(() => rmSync(blockedFolder, { recursive: true }));

it.each<[name: string, env: AppOptions['env'], reason: string]>([
  ['a setting', { GLIMBRA_DESKTOP_API_TARGET: 'nowhere' }, 'GLIMBRA_DESKTOP_API_TARGET must be one of'],
  ['the data folder', { GLIMBRA_DESKTOP_USER_DATA: '/dev/null/glimbra' }, 'ENOTDIR'],
  ['its window’s folder', { GLIMBRA_DESKTOP_USER_DATA: blockedFolder }, "engine/main'"],
  ['the browser', { GLIMBRA_DESKTOP_BROWSER: '/bin/false' }, 'The browser failed to start (/bin/false: exit code 1).'],
])('shows why %s keeps it from starting, until the user closes the message', async (_, env, reason) => {
  const app = startApp({ env });
  expect(await answerDialog('', app.exited, 'Return')).toBe(1);
  expect(app.output).toContain('Failed to start Glimbra:');
  expect(app.output).toContain(reason);
});

it('reports a browser that crashes again and again, even before the window is open', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-dying-'));
  const browser = join(folder, 'browser');
  writeFileSync(browser, `#!/bin/sh\nexec timeout -s KILL 2 '${findBrowser()}' "$@"\n`, { mode: 0o755 });
  // With a tray, the application would keep running without a window once the page has been shown.
  const env = { GLIMBRA_DESKTOP_BROWSER: browser, DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' };
  const app = startApp({ env });
  expect(await answerDialog('', app.exited, 'Return')).toBe(1);
  rmSync(folder, { recursive: true });
});

/** At the first SIGUSR2, the host gets an unhandled rejection, and at the second, an uncaught exception. */
const FAILURES_ON_SIGNAL = {
  NODE_OPTIONS: `--import data:text/javascript,${encodeURIComponent(`let first = true;
    process.on('SIGUSR2', () => {
      if (first) Promise.reject(new Error('a broken promise'));
      else throw new Error('a bad day');
      first = false;
    });`)}`,
};

const readLog = ({ folder }: App) => readFileSync(join(folder, 'logs/glimbra-desktop.log'), 'utf8');

it('keeps running when its output is closed', async () => {
  const app = startApp({ env: FAILURES_ON_SIGNAL });
  const page = await app.page();
  app.closeOutput();
  app.signal('SIGUSR2');
  await eventually('it has something to say', () => readLog(app).includes('a broken promise'));
  expect(await page.evaluate(() => window.glimbra?.app.getStatus())).toMatchObject({ isPackaged: true });
  expect(await app.end()).toBe(0);
  expect(readLog(app)).not.toContain('EPIPE');
});

it('survives an unhandled rejection, and reports an uncaught exception before it quits properly', async () => {
  const app = startApp({ env: FAILURES_ON_SIGNAL });
  const page = await app.page();
  app.signal('SIGUSR2');
  await eventually('the host tells of it', () => app.output.includes('a broken promise'));
  await page.evaluate(() => localStorage.setItem('last', 'words'));
  app.signal('SIGUSR2');
  await eventually('the host gives up', () => app.output.includes('a bad day'));
  // The next instance doesn't have to wait until the message is closed, and keeps running when the first one exits.
  const another = startApp({ folder: app.folder });
  const next = await another.page();
  expect(await answerDialog('', app.exited, 'Return')).toBe(1);
  expect(readLog(app)).toContain('main.uncaughtException');
  expect(await next.evaluate(() => localStorage.getItem('last'))).toBe('words');
  expect(await another.end()).toBe(0);
});

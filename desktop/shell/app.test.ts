import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { HostApp } from './app';
import { FakeShell } from './testing/fake-shell';

const WINDOW = { title: 'Glimbra', width: 800, height: 600, profile: 'main' } as const;

/** Returns a shell with one open window, and a list of all events in their order. */
function startShell() {
  const shell = new FakeShell();
  const window = shell.createWindow(WINDOW);
  const events: string[] = [];
  for (const event of ['before-quit', 'will-quit', 'all-windows-closed'] as const) {
    shell.app.on(event, () => events.push(event));
  }
  window.on('close', () => events.push('close'));
  window.on('closed', () => events.push('closed'));
  return { shell, window, events };
}

const settle = () => new Promise((resolve) => setTimeout(resolve));

test('quitting asks the application first, then its windows, and then ends the process', async () => {
  const { shell, events } = startShell();
  shell.app.quit();
  await settle();
  expect(events).toEqual(['before-quit', 'close', 'closed', 'will-quit']);
  expect(shell.exitCodes).toEqual([0]);
});

test('a postponed quit changes nothing, and a later one succeeds', async () => {
  const { shell, events } = startShell();
  const unsubscribe = shell.app.on('before-quit', (event) => event.preventDefault());
  shell.app.quit();
  await settle();
  expect(events).toEqual(['before-quit']);
  unsubscribe();
  shell.app.quit();
  await settle();
  expect(shell.exitCodes).toEqual([0]);
});

test('a window that stays open stops the quit', async () => {
  const { shell, window, events } = startShell();
  window.on('close', (event) => event.preventDefault());
  shell.app.quit();
  await settle();
  expect(events).toEqual(['before-quit', 'close']);
  expect(shell.exitCodes).toEqual([]);
  window.destroy();
  expect(events.slice(2)).toEqual(['closed', 'all-windows-closed']);
});

test('an immediate exit emits no events', async () => {
  const { shell, events } = startShell();
  shell.app.exit(3);
  await settle();
  expect([events, shell.exitCodes]).toEqual([[], [3]]);
});

test.each([
  ['bin/chromium', resolve('bin/chromium')],
  ['chromium', 'chromium'],
])('child processes find the data folder and the browser (%s) from any working folder', (browser, found) => {
  const env = { GLIMBRA_DESKTOP_USER_DATA: 'my data', GLIMBRA_DESKTOP_BROWSER: browser };
  const options = { name: 'Glimbra', id: 'example.glimbra', version: '1.0.0', applicationFolder: '/', icon: '' };
  const windows = { askToCloseAll: () => true, destroyAll: () => {}, endEngines: async () => {} };
  new HostApp(options, async () => {}, windows, { platform: 'linux', env, on: () => {}, exit: () => {} });
  expect(env).toEqual({ GLIMBRA_DESKTOP_USER_DATA: resolve('my data'), GLIMBRA_DESKTOP_BROWSER: found });
});

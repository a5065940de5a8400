// The application's menu as a user sees it, and the effects of its items on the window and the page.
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShell } from '@/desktop/shell/testing/test-shell';
import { endApps, eventually, findPage, startApp } from './app';

let page: Page;
beforeAll(async () => {
  page = await startApp().page();
  execFileSync('xdotool', ['search', '--onlyvisible', '--classname', 'renderer.glimbra', 'windowfocus', '--sync']);
});
afterAll(endApps);

/** Presses real keys, because the engine handles some of them before the page. */
const press = (...keys: string[]) => execFileSync('xdotool', ['key', '--delay', '50', ...keys]);
const bar = () => page.getByRole('menubar');

async function choose(title: string, item: string): Promise<void> {
  press('F10');
  await page.getByRole('menuitem', { name: title, exact: true }).hover();
  await page.getByRole('menuitem', { name: item, exact: true }).click();
  expect(await bar().count()).toBe(0);
}

test('Alt opens the menu, and arrow keys reach the items', async () => {
  press('alt+Shift_L', 'alt'); // Alt+Shift switches the keyboard layout, and opens no menu
  await bar().waitFor();
  expect(await page.getByRole('menu').allTextContents()).toEqual(['Open GlimbraExit GlimbraCtrl+Q']);
  press('Left', 'Down', 'Return');
  await page.getByRole('dialog').getByText('App Updates').waitFor();
  press('alt');
  await bar().waitFor();
  press('Escape');
  await bar().waitFor({ state: 'detached' });
  expect(await page.getByRole('dialog').count()).toBe(1); // the menu has not affected it
  press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

test('with sticky keys, a key combined with Alt reaches the element that had the focus', async () => {
  await page.evaluate(() => {
    const field = document.createElement('input');
    field.ariaLabel = 'Heard';
    field.onkeydown = ({ key, altKey }) => {
      field.value = `${altKey} ${key}`;
    };
    document.body.append(field);
    field.focus();
  });
  press('alt');
  await bar().waitFor();
  press('alt+Down');
  const field = page.getByLabel('Heard');
  await eventually('the field has the key', async () => (await field.inputValue()) === 'true ArrowDown');
  expect(await bar().count()).toBe(0);
  await field.evaluate((element) => element.remove());
});

test('standard items act on the focused element', async () => {
  await page.evaluate(() => {
    const field = document.createElement('textarea');
    field.style.cssText = 'position: fixed; bottom: 0; z-index: 99';
    field.value = 'one two';
    document.body.append(field);
    field.focus();
    field.setSelectionRange(0, 4);
    field.onblur = () => {
      field.value = 'left';
    };
  });
  const text = () => page.locator('textarea').inputValue();
  const becomes = (value: string) => eventually(`the text is "${value}"`, async () => (await text()) === value);
  await choose('Edit', 'Cut');
  await becomes('two');
  await choose('Edit', 'Paste');
  await becomes('one two');
  await choose('Edit', 'Undo');
  await becomes('two');
});

test('a text field has its own context menu', async () => {
  await page.evaluate(() => {
    const field = document.querySelector('textarea');
    if (field) field.onblur = null;
    field?.setSelectionRange(0, 0);
  });
  const field = page.locator('textarea');
  await field.fill('three four');
  await field.click({ button: 'right' });
  const menu = page.getByRole('menu');
  expect(await menu.getByRole('menuitem').allTextContents()).toEqual([
    'CutCtrl+X',
    'CopyCtrl+C',
    'PasteCtrl+V',
    'Select AllCtrl+A',
  ]);
  press('Up', 'Return'); // Select All
  await eventually('all is selected', () =>
    field.evaluate((element: HTMLTextAreaElement) => element.selectionEnd === 10),
  );
  await field.click({ button: 'right', position: { x: 5, y: 5 } });
  await menu.getByRole('menuitem', { name: 'Select All' }).click();
  press('shift+F10');
  await menu.getByRole('menuitem', { name: 'Cut' }).click();
  await eventually('the text is cut', async () => (await field.inputValue()) === '');
  await field.click({ button: 'right' });
  await menu.getByRole('menuitem', { name: 'Paste' }).click();
  await eventually('the text is back', async () => (await field.inputValue()) === 'three four');
  expect(await menu.count()).toBe(0);
});

test('a tap on selected text opens no menu', async () => {
  const field = page.locator('textarea');
  await field.selectText();
  const reported = field.evaluate(
    (element) => new Promise((resolve) => element.addEventListener('contextmenu', () => resolve(true), { once: true })),
  );
  const { x, y } = (await field.boundingBox()) ?? { x: 0, y: 0 };
  const input = await page.context().newCDPSession(page);
  await input.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 20, y: y + 10 }] });
  await input.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await reported;
  expect(await page.getByRole('menu').count()).toBe(0);
});

test('the View menu zooms in, fills the screen, and undoes both', async () => {
  const size = () => page.evaluate(() => [devicePixelRatio, innerWidth].join());
  const before = await size();
  const isBefore = async () => (await size()) === before;
  await choose('View', 'Zoom In');
  await eventually('the page is larger', () => page.evaluate(() => devicePixelRatio > 1));
  await choose('View', 'Actual Size');
  await eventually('it has its size back', isBefore);
  await choose('View', 'Toggle Full Screen');
  await eventually('the page fills the screen', () => page.evaluate(() => innerWidth === screen.width));
  await choose('View', 'Toggle Full Screen');
  await eventually('it has its size back', isBefore);
});

test('a worker page has no menu', async () => {
  const { shell, ...running } = await startTestShell({ GLIMBRA_DESKTOP_TEST_PORT: '1' });
  shell.setMenu([{ label: 'File', submenu: [{ label: 'Exit' }] }]);
  const countBars = async (profile: 'main' | 'worker') => {
    running.open(running.addPage('<title>Ready</title>'), { profile });
    const folder = join(shell.app.folder('userData'), 'engine', profile);
    const opened = await findPage(folder, async (candidate) => (await candidate.title()) === 'Ready');
    await opened.keyboard.press('F10');
    await opened.evaluate(() => new Promise((resolve) => setTimeout(resolve, 300)));
    return opened.getByRole('menubar').count();
  };
  expect([await countBars('main'), await countBars('worker')]).toEqual([1, 0]);
  await running.close();
});

import { Script } from 'node:vm';
import { expect, test, vi } from 'vitest';
import { images } from './images';
import { createHelperTray, type TrayScript } from './tray-helper';
import { macosTray } from './tray-macos';

/** Simulates clicks: for "popup", a right click on the icon, and for a menu, a click on each enabled item. */
const clicker: TrayScript = {
  program: process.execPath,
  args: [
    '-e',
    `const say = (line) => process.stdout.write(line + '\\n');
    const choose = ({ number, items = [] }) => {
      if (number !== undefined) say(number);
      items.forEach(choose);
    };
    say(JSON.parse(process.env.GLIMBRA_TRAY).tooltip === 'Glimbra' ? 'ready' : 'wrong');
    require('node:readline').createInterface(process.stdin).on('line', (line) => {
      const order = JSON.parse(line);
      if (order === 'popup') say('right-click');
      else if (order[0].label === 'größe') order.forEach(choose);
    });`,
  ],
};

const options = { image: images.empty(), tooltip: 'Glimbra' };

test('clicks on the icon and on enabled menu items are reported', async () => {
  const tray = await createHelperTray(clicker, options);
  const clicked: string[] = [];
  const item = (label: string, enabled?: boolean) => ({ label, enabled, click: () => clicked.push(label) });
  tray?.on('right-click', () => clicked.push('icon'));
  tray?.setMenu([
    item('größe', false),
    { type: 'separator' },
    item('Open'),
    { label: 'More', submenu: [item('Quit')] },
  ]);
  tray?.popUpMenu();
  await vi.waitFor(() => expect(clicked).toEqual(['Open', 'Quit', 'icon']), 10_000);
  tray?.destroy();
});

test('there is no tray when the script fails or is missing', async () => {
  expect(await createHelperTray({ program: process.execPath, args: ['-e', 'process.exit(1)'] }, options)).toBeNull();
  expect(await createHelperTray({ program: 'no-such-program', args: [] }, options)).toBeNull();
});

test('the script for macOS has no syntax errors', () => {
  expect(() => new Script(macosTray.args.at(-1) ?? '')).not.toThrow();
});

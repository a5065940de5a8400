import { expect, test } from 'vitest';
import { hasDisplay, listDisplays } from './display';

const SOCKET = import.meta.filename; // any existing file will do

test.each([
  ['finds an X server that responds', 'linux', { DISPLAY: ':0' }, true, ['x11'], true],
  ['finds no display when the X server is gone', 'linux', { DISPLAY: ':0' }, false, ['x11'], false],
  ['prefers X11 to Wayland', 'linux', { DISPLAY: ':0', WAYLAND_DISPLAY: SOCKET }, false, ['x11', 'wayland'], true],
  [
    'finds no display when the Wayland socket is gone',
    'linux',
    { WAYLAND_DISPLAY: 'wayland-0' },
    true,
    ['wayland'],
    false,
  ],
  ['finds no display when the environment names none', 'linux', {}, true, [], false],
  ['always finds the screen on macOS', 'darwin', {}, false, ['native'], true],
] as const)('%s', async (_, platform, env, hasX11, displays, isThere) => {
  expect(listDisplays({ platform, env })).toEqual(displays);
  expect(await hasDisplay({ platform, env }, async () => hasX11)).toBe(isThere);
});

import { expect, test } from 'vitest';
import { hasDisplay, listDisplays } from './display';

const SOCKET = import.meta.filename; // any existing file will do

test.each([
  ['an X server that answers', 'linux', { DISPLAY: ':0' }, true, ['x11'], true],
  ['an X server that is gone', 'linux', { DISPLAY: ':0' }, false, ['x11'], false],
  ['X11 before Wayland', 'linux', { DISPLAY: ':0', WAYLAND_DISPLAY: SOCKET }, false, ['x11', 'wayland'], true],
  ['a Wayland socket that is gone', 'linux', { WAYLAND_DISPLAY: 'wayland-0' }, true, ['wayland'], false],
  ['no display', 'linux', {}, true, [], false],
  ['the screen of macOS', 'darwin', {}, false, ['native'], true],
] as const)('detects %s', async (_, platform, env, hasX11, displays, isThere) => {
  expect(listDisplays({ platform, env })).toEqual(displays);
  expect(await hasDisplay({ platform, env }, async () => hasX11)).toBe(isThere);
});

import { expect, test } from 'vitest';
import { findDisplays } from './display';

test.each([
  ['an X server that answers', 'linux', { DISPLAY: ':0' }, true, ['x11']],
  ['an X server that is gone', 'linux', { DISPLAY: ':0' }, false, []],
  ['X11 before Wayland', 'linux', { DISPLAY: ':0', WAYLAND_DISPLAY: import.meta.filename }, true, ['x11', 'wayland']],
  ['Wayland alone', 'linux', { WAYLAND_DISPLAY: import.meta.filename }, true, ['wayland']],
  ['a Wayland socket that is gone', 'linux', { WAYLAND_DISPLAY: 'wayland-0', XDG_RUNTIME_DIR: '/none' }, true, []],
  ['no display', 'linux', {}, true, []],
  ['the screen of macOS', 'darwin', {}, false, ['native']],
] as const)('finds %s', async (_, platform, env, hasX11, displays) => {
  expect(await findDisplays({ platform, env, hasX11: async () => hasX11 })).toEqual(displays);
});

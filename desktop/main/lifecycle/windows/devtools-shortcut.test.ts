import { expect, it } from 'vitest';
import type { KeyInput } from '@/desktop/shell/types';
import { isDevToolsShortcut } from './devtools-shortcut';

const press = (key: string, change: Partial<KeyInput> = {}): KeyInput => ({
  key,
  isAutoRepeat: false,
  alt: false,
  control: false,
  meta: false,
  shift: false,
  ...change,
});

it.each<[KeyInput, linux: boolean, mac: boolean]>([
  [press('F12'), true, true],
  [press('F12', { isAutoRepeat: true }), false, false],
  [press('I', { control: true, shift: true }), true, false],
  [press('i', { meta: true, alt: true }), false, true],
  [press('i', { control: true }), false, false],
  [press('j', { control: true, shift: true }), false, false],
])('%o opens the developer tools on Linux: %s, on macOS: %s', (input, linux, mac) => {
  expect(isDevToolsShortcut(input, 'linux')).toBe(linux);
  expect(isDevToolsShortcut(input, 'darwin')).toBe(mac);
});

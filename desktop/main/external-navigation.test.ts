import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PageEvents } from '@/desktop/shell/types';
import { SUPPORTED_LANGUAGES } from '@/i18n/languages';
import { localizePath } from '@/i18n/localize-path';
import { openDesktopExternalUrl, registerDesktopExternalNavigation } from './external-navigation';

const opened: string[] = [];
const browser = {
  async openExternal(url: string) {
    opened.push(url);
  },
};

beforeEach(() => {
  opened.length = 0;
  vi.stubEnv('GLIMBRA_API_BASE_URL', 'https://service.test/');
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

function openWindow(url: string) {
  const events = new EventEmitter();
  const page = {
    id: 1,
    url,
    on<Name extends keyof PageEvents>(name: Name, listener: PageEvents[Name]) {
      events.on(name, listener);
      return () => events.off(name, listener);
    },
  };
  registerDesktopExternalNavigation(browser, { page });
  return events;
}

const PACKAGED = 'glimbra-app://renderer/index.html';
const DEVELOPMENT = 'http://127.0.0.1:3000/desktop';

test.each([
  [PACKAGED, 'glimbra-app://renderer/pricing?a=1#b', 'https://service.test/pricing?a=1#b'],
  [PACKAGED, 'glimbra-app://renderer/ja/faq/', 'https://service.test/ja/faq/'],
  [PACKAGED, 'glimbra-app://renderer/pricing-old', null],
  [PACKAGED, 'glimbra-app://other/pricing', null],
  [PACKAGED, 'https://elsewhere.test/pricing', 'https://elsewhere.test/pricing'],
  [DEVELOPMENT, 'http://127.0.0.1:3000/zh/download', 'https://service.test/zh/download'],
  [DEVELOPMENT, 'http://127.0.0.1:3000/fr/download', 'http://127.0.0.1:3000/fr/download'],
  [DEVELOPMENT, 'http://127.0.0.1:3001/download', 'http://127.0.0.1:3001/download'],
  ['', 'http://127.0.0.1:3000/download', 'http://127.0.0.1:3000/download'],
  [PACKAGED, 'MAILTO:a@b.test', 'mailto:a@b.test'],
  [PACKAGED, 'file:///etc/passwd', null],
  [PACKAGED, 'ftp://a.test/', null],
  [PACKAGED, '/pricing', null],
])('on the page "%s", a new window for %s opens in the browser as: %s', (current, target, expected) => {
  const warning = vi.spyOn(console, 'warn').mockReturnValue();
  openWindow(current).emit('new-window', { url: target });
  expect(opened).toEqual(expected === null ? [] : [expected]);
  if (expected === null) {
    expect(warning).toHaveBeenCalledWith('[DesktopNavigation] Blocked unsupported external URL:', target);
  }
});

test.each(Object.values(SUPPORTED_LANGUAGES))("the site's pages in $name open in the browser", ({ code }) => {
  const path = localizePath('/privacy-policy', code);
  openWindow(PACKAGED).emit('new-window', { url: `glimbra-app://renderer${path}` });
  expect(opened).toEqual([`https://service.test${path}`]);
});

test.each([
  [PACKAGED, 'glimbra-app://renderer/agent.html', 'stays', null],
  [PACKAGED, 'glimbra-app://renderer/faq', 'leaves', 'https://service.test/faq'],
  [PACKAGED, 'https://elsewhere.test/', 'leaves', 'https://elsewhere.test/'],
  [DEVELOPMENT, 'http://127.0.0.1:3000/agent', 'stays', null],
  [DEVELOPMENT, 'http://localhost:3000/agent', 'leaves', 'http://localhost:3000/agent'],
  [DEVELOPMENT, PACKAGED, 'leaves', null],
  ['', 'https://elsewhere.test/', 'leaves', null],
  [PACKAGED, 'nonsense', 'leaves', null],
])('a navigation from $0 to $1 opens in the browser as: $3', (current, target, outcome, expected) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const preventDefault = vi.fn();
  openWindow(current).emit('will-navigate', { url: target, preventDefault });
  expect(preventDefault).toHaveBeenCalledTimes(outcome === 'stays' ? 0 : 1);
  expect(opened).toEqual(expected === null ? [] : [expected]);
});

test('the failure to open the browser is logged', async () => {
  const report = vi.spyOn(console, 'error').mockReturnValue();
  const failure = new Error('no browser');
  openDesktopExternalUrl({ openExternal: () => Promise.reject(failure) }, 'https://a.test');
  await vi.waitFor(() => {
    expect(report).toHaveBeenCalledWith('[DesktopNavigation] Failed to open external URL:', failure);
  });
});

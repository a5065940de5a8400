import { expect, test } from 'vitest';
import { findBrowser } from './find-browser.mjs';

const installed =
  (...files: string[]) =>
  (file: string) =>
    files.includes(file);

test.each([
  [
    'the preferred browser first, whatever the order of PATH',
    'linux',
    { PATH: '/a:/b' },
    ['/b/chromium', '/a/google-chrome'],
    '/b/chromium',
  ],
  [
    'a macOS application',
    'darwin',
    { HOME: '/Users/me' },
    ['/Users/me/Applications/Chromium.app/Contents/MacOS/Chromium'],
    '/Users/me/Applications/Chromium.app/Contents/MacOS/Chromium',
  ],
  [
    'a Windows program',
    'win32',
    { ProgramFiles: 'C:\\Programs' },
    ['C:\\Programs\\Microsoft\\Edge\\Application\\msedge.exe'],
    'C:\\Programs\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
  [
    'the configured browser before any other',
    'linux',
    { PATH: '/a', GLIMBRA_DESKTOP_BROWSER: '/mine' },
    ['/a/chromium'],
    '/mine',
  ],
  [
    'a snap when there is no other browser',
    'linux',
    { PATH: '/snap/bin:/usr/bin' },
    ['/snap/bin/chromium', '/usr/bin/chromium-browser'],
    '/snap/bin/chromium',
  ],
  [
    'a regular browser before a snap',
    'linux',
    { PATH: '/snap/bin:/usr/bin' },
    ['/snap/bin/chromium', '/usr/bin/google-chrome'],
    '/usr/bin/google-chrome',
  ],
  ['nothing when no browser is installed', 'linux', { PATH: '/a' }, [], undefined],
])('finds %s', (_, platform, env, files, expected) => {
  expect(findBrowser({ platform, env, exists: installed(...files) })).toBe(expected);
});

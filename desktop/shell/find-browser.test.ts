import { expect, test } from 'vitest';
import { findBrowser } from './find-browser.mjs';

const installed =
  (...files: string[]) =>
  (file: string) =>
    files.includes(file);

test.each([
  ['the first name on PATH', 'linux', { PATH: '/a:/b' }, ['/b/chromium', '/a/google-chrome'], '/b/chromium'],
  [
    'an application of macOS',
    'darwin',
    { HOME: '/Users/me' },
    ['/Users/me/Applications/Chromium.app/Contents/MacOS/Chromium'],
    '/Users/me/Applications/Chromium.app/Contents/MacOS/Chromium',
  ],
  [
    'a program of Windows',
    'win32',
    { ProgramFiles: 'C:\\Programs' },
    ['C:\\Programs\\Microsoft\\Edge\\Application\\msedge.exe'],
    'C:\\Programs\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
  [
    'the setting before all others',
    'linux',
    { PATH: '/a', GLIMBRA_DESKTOP_BROWSER: '/mine' },
    ['/a/chromium'],
    '/mine',
  ],
  [
    'a snap when there is nothing else',
    'linux',
    { PATH: '/snap/bin:/usr/bin' },
    ['/snap/bin/chromium', '/usr/bin/chromium-browser'],
    '/snap/bin/chromium',
  ],
  [
    'a browser that is no snap',
    'linux',
    { PATH: '/snap/bin:/usr/bin' },
    ['/snap/bin/chromium', '/usr/bin/google-chrome'],
    '/usr/bin/google-chrome',
  ],
  ['nothing', 'linux', { PATH: '/a' }, [], undefined],
])('finds %s', (_, platform, env, files, expected) => {
  expect(findBrowser({ platform, env, exists: installed(...files) })).toBe(expected);
});

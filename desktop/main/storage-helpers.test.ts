import { afterEach, expect, it, vi } from 'vitest';
import { shouldCancelDesktopBrowserSignInCompletion } from './browser-sign-in-state';
import { generateId, getSensitiveStorageKind, isCookieExpired, now, splitSetCookieHeader } from './storage-helpers';

afterEach(() => vi.useRealTimers());

it('creates ids from a prefix and 16 URL-safe characters', () => {
  const ids = Array.from({ length: 200 }, () => generateId('mat'));
  for (const id of ids) expect(id).toMatch(/^mat_[\w-]{16}$/);
  expect(new Set(ids).size).toBe(200);
});

it.each([
  [
    'a=1; Path=/, b=2; Expires=Wed, 21 Oct 2015 07:28:00 GMT',
    ['a=1; Path=/', 'b=2; Expires=Wed, 21 Oct 2015 07:28:00 GMT'],
  ],
  ['a=1; Expires=Wed, 21 Oct 2037 07:28:00 GMT,b=2', ['a=1; Expires=Wed, 21 Oct 2037 07:28:00 GMT', 'b=2']],
  ['  ', []],
])('splits %j only where a cookie begins', (header, cookies) => {
  expect(splitSetCookieHeader(header)).toEqual(cookies);
});

it('treats a cookie as expired from the exact millisecond of its expiry time', () => {
  vi.useFakeTimers({ now: 1000 });
  expect([999, 1000, 1001, null].map((expiresAt) => isCookieExpired({ expiresAt }))).toEqual([
    true,
    true,
    false,
    false,
  ]);
  expect(now()).toBe(1000);
});

it.each([
  [{ isPackaged: false, isAvailable: true, platform: 'darwin' }, 'development'],
  [{ isPackaged: true, isAvailable: false, platform: 'darwin' }, 'plaintext-fallback'],
  [{ isPackaged: true, isAvailable: true, platform: 'darwin' }, 'keychain'],
  [{ isPackaged: true, isAvailable: true, platform: 'win32' }, 'safeStorage'],
] as const)('describes the secret storage for %j as "%s"', ({ isPackaged, isAvailable, platform }, kind) => {
  const secrets = { isAvailable: () => isAvailable, encrypt: () => new Uint8Array(), decrypt: () => '' };
  expect(getSensitiveStorageKind({ isPackaged, platform, secrets })).toBe(kind);
});

it.each([
  ['nothing changed', {}, false],
  ['the user was signed in all along', { authModeAtStart: 'signed-in', currentAuthMode: 'signed-in' }, false],
  ['the account changed', { currentAuthStateVersion: 2 }, true],
  ['the user cancelled', { intentCanceled: true }, true],
  ['the user continued as a guest', { currentAuthMode: 'guest' }, true],
  ['the user was a guest all along', { authModeAtStart: 'guest', currentAuthMode: 'guest' }, false],
] as const)('when %s, a finished sign-in counts as cancelled: $2', (_, change, isCancelled) => {
  const unchanged = { currentAuthStateVersion: 1, authStateVersionAtStart: 1, intentCanceled: false };
  const modes = { authModeAtStart: 'unknown', currentAuthMode: 'unknown' } as const;
  expect(shouldCancelDesktopBrowserSignInCompletion({ ...unchanged, ...modes, ...change })).toBe(isCancelled);
});

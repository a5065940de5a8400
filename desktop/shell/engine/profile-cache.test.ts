import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { clearOldImageCache } from './profile-cache';

const profile = mkdtempSync(join(tmpdir(), 'glimbra-profile-'));
afterAll(() => rmSync(profile, { recursive: true }));

test('the cache of an earlier version is deleted, once', () => {
  const cache = join(profile, 'Default/Cache');
  const begin = () => {
    mkdirSync(cache, { recursive: true });
    clearOldImageCache(profile);
    return existsSync(cache);
  };
  expect([begin(), begin()]).toEqual([false, true]);
});

import { spawnSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { createTestFolder, removeTestStores } from '@/desktop/main/testing/test-store';
import { createSigningKey } from '@/desktop/main/updater/testing/releases';
import { publishRelease } from './release-feed';

afterEach(removeTestStores);

test.runIf(process.platform === 'linux')('all users may run an application that root has unpacked', async () => {
  const [folder, feed] = [join(createTestFolder(), 'Glimbra'), createTestFolder()];
  mkdirSync(folder, { mode: 0o700 });
  writeFileSync(join(folder, 'glimbra'), '', { mode: 0o700 });
  writeFileSync(join(folder, 'current'), '', { mode: 0o600 });
  await publishRelease({ folder, feed, version: '1.0.0', signingKey: createSigningKey() });
  const archive = join(feed, `Glimbra-1.0.0-linux-${process.arch}.tar.gz`);
  const { stdout } = spawnSync('tar', ['-tvzf', archive, '--numeric-owner'], { encoding: 'utf8' });
  const rights = stdout
    .trim()
    .split('\n')
    .map((line) => line.split(/\s+/).slice(0, 2).join(' '));
  expect(rights.sort()).toEqual(['-rw-r--r-- 0/0', '-rwxr-xr-x 0/0', 'drwxr-xr-x 0/0']);
});
